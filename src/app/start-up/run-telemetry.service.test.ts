/*
 * Publishes a tab change and follows it to the two reports that it causes, the tap and the view of
 * the tab. Each row gives the tab's name, the page named by the tap, and the page, environment and
 * correlation of the view.
 */
import { TestBed } from '@angular/core/testing';
import type { TelemetryImpressionRequest } from '@sdk';
import { MemoryPreferences } from '@sdk/api/testing/memory-preferences';
import { SHARED_PREFERENCES, TELEMETRY_SERVICE } from '@src/config/sdk-tokens';
import { AppGlobalService } from '@src/services/app-global.service';
import { Events } from '@src/services/events.service';
import { NetworkService } from '@src/services/network.service';
import { UtilityService } from '@src/services/utility.service';
import { EMPTY } from 'rxjs';
import { expect, it, vi } from 'vitest';
import { RunTelemetryService } from './run-telemetry.service';

const profile = { board: ['b'], medium: ['m1', 'm2'], profileType: 'teacher' };
/**
 * Several values of one field make one entry: the media m1 and m2 become "m1,m2".
 */
const library = [
  { id: 'b', type: 'Board' },
  { id: 'm1,m2', type: 'Medium' },
  { id: '', type: 'Class' },
  { id: 'teacher', type: 'UserType' },
];

it.each<[string, string, unknown[]]>([
  ['Resources', 'resources', ['resources', 'home', library]],
  ['courses', 'courses', ['courses', 'home', [{ id: 'org', type: 'Source' }]]],
  ['profile', 'profile', ['profile', 'user', []]],
  ['', 'qr-code-scanner', ['home', 'home', []]],
])('reports the change to the tab "%s"', async (tab, clicked, seen) => {
  const interact = vi.fn(() => EMPTY);
  const impression = vi.fn((_: TelemetryImpressionRequest) => EMPTY);
  const preferences = new MemoryPreferences();
  // Becomes the source that the courses tab reports; the other rows don't read it.
  preferences.values.set('page_assemble_organisation_id', 'org');
  TestBed.configureTestingModule({
    providers: [
      { provide: SHARED_PREFERENCES, useValue: preferences },
      { provide: TELEMETRY_SERVICE, useValue: { interact, impression } },
      { provide: AppGlobalService, useValue: { getCurrentUser: () => profile } },
      { provide: NetworkService, useValue: {} },
      { provide: UtilityService, useValue: {} },
    ],
  });
  TestBed.inject(RunTelemetryService).watchTabs();
  TestBed.inject(Events).publish('tab.change', tab);

  const tap = { type: 'TOUCH', subType: 'tab-clicked', env: 'home', pageId: clicked };
  // The tap is reported while the event is being published. The view first waits for its
  // correlation, so only that one needs waitFor.
  expect(interact).toHaveBeenCalledWith(expect.objectContaining(tap));
  await vi.waitFor(() => {
    // Until the view is reported there is no last call, and this line throws, which makes waitFor
    // try again.
    const { pageId, env, correlationData } = impression.mock.lastCall![0];
    expect([pageId, env, correlationData]).toEqual(seen);
  });
});
