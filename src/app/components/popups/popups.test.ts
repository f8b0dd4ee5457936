/*
 * Tests the popovers that have buttons, each created by Ionic's real `PopoverController` while
 * toasts, telemetry and the store are mocks. `open` presents a component and returns helpers that
 * tap a button, read a text and wait for the result. No translations are loaded, so labels show as
 * their keys, such as 'CLOSE'. The results are what openers rely on, so the tests compare them
 * exactly. A test that expects a popover to stay open closes it itself, with a result of its own
 * as proof.
 */
import { TestBed } from '@angular/core/testing';
import { PopoverController } from '@ionic/angular/popover-controller';
import { provideTranslateService } from '@ngx-translate/core';
import { backButton } from '@platform/back-button';
import type { TelemetryInteractRequest } from '@sdk';
import { MemoryPreferences } from '@sdk/api/testing/memory-preferences';
import { SHARED_PREFERENCES, TELEMETRY_SERVICE } from '@src/config/sdk-tokens';
import { Events } from '@src/services/events.service';
import { NetworkService } from '@src/services/network.service';
import { ToastService } from '@src/services/toast.service';
import type { UpgradeInfo } from '@src/services/upgrade-info';
import { UtilityService } from '@src/services/utility.service';
import { serverText } from '@src/texts';
import { BehaviorSubject, EMPTY } from 'rxjs';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { QvGenericPopoverComponent } from './qv-generic-popover/qv-generic-popover.component';
import { QvPopoverComponent } from './qv-popover/qv-popover.component';
import { UpgradePopoverComponent } from './upgrade-popover/upgrade-popover.component';

const toasts = { showToast: vi.fn() };
/**
 * The unused parameter gives the recorded calls their type, so that tests can read fields such as
 * `id`. `EMPTY` completes at once without a value.
 */
const telemetry = { impression: vi.fn(() => EMPTY), interact: vi.fn((_: TelemetryInteractRequest) => EMPTY) };
const utility = { openPlayStore: vi.fn(async () => undefined) };

beforeEach(() => {
  // The mocks are shared by all tests here, so their calls must be forgotten before each one, or
  // the counts would include those of earlier tests. `mockClear` keeps what they return.
  for (const mock of [toasts.showToast, ...Object.values(telemetry), utility.openPlayStore]) mock.mockClear();
  TestBed.configureTestingModule({
    providers: [
      provideTranslateService(),
      { provide: ToastService, useValue: toasts },
      { provide: TELEMETRY_SERVICE, useValue: telemetry },
      { provide: SHARED_PREFERENCES, useValue: new MemoryPreferences() },
      { provide: UtilityService, useValue: utility },
    ],
  });
});

async function open(component: unknown, componentProps: object) {
  const popover = await TestBed.inject(PopoverController).create({
    component: component as never,
    componentProps,
    animated: false,
  });
  // Asked for before the popover is shown, so that no closing can be missed, however early it
  // comes.
  const dismissed = popover.onDidDismiss();
  await popover.present();
  return {
    popover,
    // Finds a button by its text, or by its aria label if it has none, as with the close icon. An
    // unknown label throws here and fails the test.
    tap: (text: string) =>
      [...popover.querySelectorAll('button')]
        .find((button) => (button.textContent.trim() || button.ariaLabel) === text)!
        .click(),
    // Runs of white space become one blank, so that line breaks in a template don't matter.
    // Undefined means that no element matches.
    text: (selector: string) => popover.querySelector(selector)?.textContent.replace(/\s+/g, ' ').trim(),
    // Resolves only once the popover has closed; a test that awaits this while it stays open would
    // hang.
    answer: async () => (await dismissed).data,
  };
}

const actionsButtons = [{ btntext: 'Cancel' }, { btntext: 'Delete' }];

// An action button answers `canDelete`, the close icon `closeDeletePopOver`, and the back button
// nothing. Only the action button also calls the handler, with its text.
describe('the standard popover', () => {
  it.each([
    ['a button', 'Delete', { canDelete: true }, ['Delete']],
    ['the close icon', 'CLOSE', { closeDeletePopOver: true }, []],
    ['the back button', '', undefined, []],
  ])('tells how it was closed: by %s', async (_, label, data, told) => {
    const handler = vi.fn();
    const { tap, answer } = await open(QvPopoverComponent, { qvPopoverHeading: 'Delete', actionsButtons, handler });
    // The empty label in the table stands for the back button.
    if (label) tap(label);
    else backButton.press();
    expect(await answer()).toEqual(data);
    // Flattened, the one call `[['Delete']]` reads `['Delete']`, and no call at all reads `[]`. So
    // the last two rows also prove that the handler was left alone.
    expect(handler.mock.calls.flat()).toEqual(told);
  });

  it('takes a double tap as one', async () => {
    const handler = vi.fn();
    const { tap, answer } = await open(QvPopoverComponent, { actionsButtons, handler });
    tap('Delete');
    // Comes before the popover has gone from the page, so the button can still be found.
    // `ownPopover` swallows this click once closing has begun.
    tap('Delete');
    await answer();
    expect(handler).toHaveBeenCalledExactlyOnceWith('Delete');
  });

  it('stays open when a button needs a connection that is missing', async () => {
    TestBed.inject(NetworkService).networkInfo.set({ isNetworkAvailable: false });
    const button = { btntext: 'Sign in', isInternetNeededMessage: 'NEED_INTERNET_FOR_DEEPLINK_CONTENT' };
    // The button has `isInternetNeededMessage`, so offline its tap must bring that message in
    // place of a result.
    const { popover, tap, answer } = await open(QvPopoverComponent, { actionsButtons: [button] });
    tap('Sign in');
    expect(toasts.showToast).toHaveBeenCalledExactlyOnceWith('NEED_INTERNET_FOR_DEEPLINK_CONTENT');
    await popover.dismiss('by its opener');
    // Had the tap closed the popover, its own result would be here instead.
    expect(await answer()).toBe('by its opener');
  });

  it('leaves the back button to the popover below, also when it was closed while it still rose', async () => {
    const below = await open(QvPopoverComponent, {});
    // Created without `open`, because the test has to step in before `present` has finished.
    const above = await TestBed.inject(PopoverController).create({
      component: QvPopoverComponent,
      componentProps: { actionsButtons },
    });
    above.addEventListener('ionPopoverWillPresent', () => {
      // Renders the component now; without it there might be no button to click yet.
      TestBed.tick();
      above.querySelector('button')!.click();
      // The upper popover was told to close but is still rising. This press must pass it by and
      // reach the one below.
      backButton.press();
    });
    await above.present();
    // Ionic takes a dismissed popover out of the document, so this waits for the lower one to be
    // gone.
    await vi.waitFor(() => expect(below.popover.isConnected).toBe(false));
  });

  it('follows texts and buttons that change', async () => {
    const title = new BehaviorSubject('0 of 2');
    const isDone = new BehaviorSubject(false);
    const { popover, text } = await open(QvPopoverComponent, {
      qvPopoverDynamicMainTitle: title,
      qvPopoverHtmlContent: '<b>Bold</b><img src="x" onerror="alert(1)">',
      actionsButtons: [{ btntext: 'Cancel', btnDisabled$: isDone }],
    });
    const cancel = popover.querySelector<HTMLButtonElement>('.qv-popover-footer button')!;
    expect([text('.main-title'), cancel.disabled]).toEqual(['0 of 2', false]);
    // The text comes as HTML, but the image's `onerror` attribute must not reach the page.
    expect(popover.querySelector('[onerror]')).toBeNull();
    title.next('2 of 2');
    isDone.next(true);
    // Title and button follow their observables while the popover is open: '0 of 2' turns to '2 of
    // 2' and the button goes from enabled to disabled.
    await vi.waitFor(() => expect([text('.main-title'), cancel.disabled]).toEqual(['2 of 2', true]));
    await popover.dismiss();
  });
});

describe('the question with two answers', () => {
  // The first button answers true and the second false. Closing without a choice gives null, so an
  // opener must tell null from false.
  it.each([
    ['Cancel', true],
    ['Delete', false],
    ['CLOSE', null],
    ['', null],
  ])('answers "%s" with %s', async (label, isLeftButtonClicked) => {
    const { tap, answer } = await open(QvGenericPopoverComponent, { actionsButtons });
    if (label) tap(label);
    else backButton.press();
    expect(await answer()).toEqual({ isLeftButtonClicked });
  });

  it('counts what is selected behind it', async () => {
    const selectedContents = { count: 0, totalSize: 0 };
    const { popover, text } = await open(QvGenericPopoverComponent, {
      qvPopoverMainTitle: 'selected',
      selectedContents,
      showHeader: false,
      actionsButtons,
    });
    // Nothing selected reads as 0.00 KB. With `showHeader` false the header isn't rendered at all,
    // hence undefined.
    expect([text('.main-title'), text('.qv-popover-header')]).toEqual(['0 selected (0.00 KB)', undefined]);
    // The new selection arrives through `Events`, not through the inputs: 5 × 1024 × 1024 bytes
    // are shown as 5.00 MB.
    TestBed.inject(Events).publish('selectedContents:changed', {
      selectedContents: { count: 3, totalSize: 5 * 1024 * 1024 },
    });
    await vi.waitFor(() => expect(text('.main-title')).toBe('3 selected (5.00 MB)'));
    await popover.dismiss();
  });
});

describe('the upgrade popover', () => {
  const upgrade = (type: UpgradeInfo['type']): UpgradeInfo => ({
    type,
    title: serverText('TITLE'),
    actionButtons: [
      { action: 'yes', label: 'UPDATE', link: 'https://store.example.org/apps/details?id=org.quorvel.app' },
      { action: 'no', label: 'NOT_NOW' },
    ],
    minVersionCode: 1,
    maxVersionCode: 5,
    currentAppVersionCode: 3,
  });
  const labels = (popover: HTMLElement) =>
    [...popover.querySelectorAll('button')].map((button) => button.textContent.trim() || button.ariaLabel);

  it('leaves no way round a mandatory one', async () => {
    const { popover, tap, answer } = await open(UpgradePopoverComponent, { upgrade: upgrade('forced') });
    // The data has a 'no' button too, yet a forced upgrade shows neither that nor the close icon.
    expect(labels(popover)).toEqual(['UPDATE']);
    tap('UPDATE');
    // The store gets only the `id` parameter of the button's link.
    expect(utility.openPlayStore).toHaveBeenCalledExactlyOnceWith('org.quorvel.app');
    await vi.waitFor(() =>
      expect(telemetry.interact.mock.calls[0]?.[0]).toMatchObject({
        subType: 'force-upgrade-info',
        valueMap: { minVersionCode: 1, maxVersionCode: 5, currentAppVersionCode: 3 },
      }),
    );
    await popover.dismiss('by its opener');
    // The tap on UPDATE opened the store but left the popover standing, or this result would be
    // another.
    expect(await answer()).toBe('by its opener');
  });

  it('can put off an optional one', async () => {
    const { popover, tap, answer } = await open(UpgradePopoverComponent, { upgrade: upgrade('optional') });
    // The close icon comes first, and the refusal stands before the update although the data lists
    // them the other way round.
    expect(labels(popover)).toEqual(['CLOSE', 'NOT_NOW', 'UPDATE']);
    tap('NOT_NOW');
    await answer();
    // Putting it off closes the popover, which `answer` has waited for, and is reported as a
    // cancel.
    expect(telemetry.interact.mock.lastCall![0].id).toBe('cancel-clicked');
  });
});
