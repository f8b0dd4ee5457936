/*
 * Drives the service from both of its outer ends: messages come in over a broadcast channel,
 * tokens from a mocked getter. What goes out is caught by a plain array for stored notifications,
 * in-memory preferences and mocks for telemetry and the SDK. The array and the shared mocks
 * outlive a test, so they are emptied before each one.
 */
import { TestBed } from '@angular/core/testing';
import { PUSH_CHANNEL, pushMessaging } from '@platform/push';
import { MemoryPreferences } from '@sdk/api/testing/memory-preferences';
import { type Notification, QuorvelSdk } from '@sdk';
import { NOTIFICATION_SERVICE, SDK_CONFIG, SHARED_PREFERENCES } from '@src/config/sdk-tokens';
import { Events } from '@src/services/events.service';
import { TelemetryGeneratorService } from '@src/services/telemetry-generator.service';
import { of } from 'rxjs';
import { beforeEach, expect, it, vi } from 'vitest';
import { PushMessagesService } from './push-messages.service';

let preferences: MemoryPreferences;
const sdkConfig = { deviceRegisterConfig: { fcmToken: '' } };
const stored: Partial<Notification>[] = [];
/**
 * push() answers the new length, so this reports success. getAllNotifications gives the same
 * array, so the unread status worked out after storing counts the new message too.
 */
const addNotification = vi.fn((notification: Notification) => of(!!stored.push(notification)));
const generateNotificationClickedTelemetry = vi.fn();

beforeEach(() => {
  preferences = new MemoryPreferences();
  stored.length = 0;
  addNotification.mockClear();
  generateNotificationClickedTelemetry.mockClear();
  TestBed.configureTestingModule({
    providers: [
      { provide: SHARED_PREFERENCES, useValue: preferences },
      { provide: SDK_CONFIG, useValue: sdkConfig },
      { provide: NOTIFICATION_SERVICE, useValue: { addNotification, getAllNotifications: () => of(stored) } },
      { provide: TelemetryGeneratorService, useValue: { generateNotificationClickedTelemetry } },
    ],
  });
});

it('stores a pushed message, which a tap has read, and reports but drops one that is damaged', async () => {
  const log = vi.spyOn(console, 'error').mockReturnValue();
  const status = vi.fn();
  TestBed.inject(Events).subscribe('notification-status:update', status);
  TestBed.inject(PushMessagesService).receiveNotification();
  const sender = new BroadcastChannel(PUSH_CHANNEL);
  // Fails at parsing, before anything is stored or published. That is why one status update is
  // expected from two messages.
  sender.postMessage({ id: 1, wasTapped: false, actionData: 'no JSON' });
  sender.postMessage({ id: 2, wasTapped: true, actionData: '{"title":"News"}' });

  // The status is the last thing that storing a message publishes, so the store can be checked
  // without more waiting once it is there.
  await vi.waitFor(() => expect(status).toHaveBeenCalledExactlyOnceWith({ isUnreadNotifications: false }));
  expect(addNotification.mock.calls).toEqual([[{ id: 2, wasTapped: true, isRead: 1, actionData: { title: 'News' } }]]);
  // The opening is reported before the message is parsed, so the damaged one is counted as well.
  expect(generateNotificationClickedTelemetry.mock.calls.map(([, , values]) => values)).toEqual([
    { notification_id: 1 },
    { notification_id: 2 },
  ]);

  sender.postMessage({ id: 3, wasTapped: false, actionData: '{}' });
  await vi.waitFor(() => expect(status).toHaveBeenLastCalledWith({ isUnreadNotifications: true }));
  sender.postMessage({ id: 4, wasTapped: true, actionData: '{}' });
  await vi.waitFor(() => expect(status).toHaveBeenCalledTimes(3));
  // The one before still waits to be read.
  expect(status).toHaveBeenLastCalledWith({ isUnreadNotifications: true });
  sender.close();
  log.mockRestore();
});

it('tells the platform a new token once, and has it at hand at each later start', async () => {
  const updateDeviceRegisterConfig = vi.fn();
  // The service takes the SDK from this static getter and not by injection, so a provider couldn't
  // replace it.
  const sdk = vi.spyOn(QuorvelSdk, 'instance', 'get').mockReturnValue({ updateDeviceRegisterConfig } as never);
  const getToken = vi.spyOn(pushMessaging, 'getToken').mockResolvedValue('token');
  const push = TestBed.inject(PushMessagesService);

  await push.fcmTokenWatcher();
  expect(preferences.values.get('fcm_token')).toBe('token');
  expect(updateDeviceRegisterConfig).toHaveBeenCalledExactlyOnceWith({ fcmToken: 'token' });

  // The token is found in the preferences this time: it goes straight into the config, and the
  // update that would register the device again is left out.
  await push.fcmTokenWatcher();
  expect(updateDeviceRegisterConfig).toHaveBeenCalledTimes(1);
  expect(sdkConfig.deviceRegisterConfig.fcmToken).toBe('token');
  getToken.mockRestore();
  sdk.mockRestore();
});
