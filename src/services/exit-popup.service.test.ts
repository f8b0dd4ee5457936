/*
 * Checks the exit question with a popover that opens in the page, while telemetry and the loader
 * are fakes. A test starts `ask`, waits until the popover is visible, dismisses it with the data a
 * button would give and then awaits the answer, or asks a second time instead. The recorded
 * reports and the calls to `window.close` show what the service did.
 */
import { TestBed } from '@angular/core/testing';
import { provideTranslateService } from '@ngx-translate/core';
import { backButton, BackPriority } from '@platform/back-button';
import { database } from '@platform/database';
import { beforeEach, expect, it, vi } from 'vitest';
import { ExitPopupService } from './exit-popup.service';
import { LoaderService } from './loader.service';
import { TelemetryGeneratorService } from './telemetry-generator.service';

const telemetry = {
  generateInteractTelemetry: vi.fn(),
  generateBackClickedTelemetry: vi.fn(),
  generateEndTelemetry: vi.fn(),
};
const untilBack = (work: Promise<unknown>) => work;
const ask = (isNavBack = false) => TestBed.inject(ExitPopupService).ask('library', 'home', isNavBack);
const clicks = () => telemetry.generateInteractTelemetry.mock.calls.map(([, subtype]) => subtype);
const shown = () =>
  vi.waitFor(
    () => {
      // Ionic marks an overlay that isn't on show with `overlay-hidden`, so one that isn't
      // presented yet doesn't count.
      const popover = document.querySelector<HTMLIonPopoverElement>('ion-popover:not(.overlay-hidden)');
      if (!popover) throw new Error('Nothing is asked');
      return popover;
    },
    // The first popover also loads its component.
    { timeout: 10_000 },
  );

beforeEach(() => {
  for (const report of Object.values(telemetry)) report.mockClear();
  TestBed.configureTestingModule({
    providers: [
      provideTranslateService(),
      { provide: TelemetryGeneratorService, useValue: telemetry },
      { provide: LoaderService, useValue: { untilBack, withLoader: untilBack, remind: () => undefined } },
    ],
  });
});

it('stays when the answer is no', async () => {
  const answered = ask();
  await (await shown()).dismiss({ isLeftButtonClicked: false });
  await answered;
  expect(clicks()).toEqual(['no-clicked']);
  expect(telemetry.generateBackClickedTelemetry).toHaveBeenCalledExactlyOnceWith('library', 'home', false);
  expect(telemetry.generateEndTelemetry).not.toHaveBeenCalled();
});

it('leaves the app when the answer is yes', async () => {
  const close = vi.spyOn(window, 'close').mockReturnValue();
  const closed = vi.spyOn(window, 'closed', 'get').mockReturnValue(true);
  const answered = ask();
  await (await shown()).dismiss({ isLeftButtonClicked: true });
  await answered;
  expect(clicks()).toEqual(['yes-clicked']);
  expect(telemetry.generateEndTelemetry).toHaveBeenCalledExactlyOnceWith('app', '', '', 'home');
  // `ask` doesn't wait for `leave`, so the closing may come after the answer has settled.
  await vi.waitFor(() => expect(close).toHaveBeenCalledOnce());
  for (const spy of [close, closed]) spy.mockRestore();
});

it('who goes back while a busy phone still stores leaves only when asked again', async () => {
  const close = vi.spyOn(window, 'close').mockReturnValue();
  const closed = vi.spyOn(window, 'closed', 'get').mockReturnValue(true);
  const rests: (() => void)[] = [];
  // Each call stays pending until the test calls its resolver, which holds the exit while it
  // stores.
  const rest = vi.spyOn(database, 'rest').mockImplementation(() => new Promise((resolve) => rests.push(resolve)));
  const below = vi.fn();
  const stop = backButton.subscribeWithPriority(BackPriority.APP, below);
  const sayYes = async () => {
    const answered = ask();
    await (await shown()).dismiss({ isLeftButtonClicked: true });
    await answered;
  };
  await sayYes();
  await vi.waitFor(() => expect(rests).toHaveLength(1));
  // This aborts the first exit. Its handler has POPUP priority, so `below`, at APP, must not hear
  // the press.
  backButton.press();
  rests[0]!();
  await sayYes();
  await vi.waitFor(() => expect(rests).toHaveLength(2));
  // Checked while the second exit still waits, so a close here could only come from the cancelled
  // one.
  expect([close, below].flatMap(({ mock }) => mock.calls)).toEqual([]);
  rests[1]!();
  await vi.waitFor(() => expect(close).toHaveBeenCalledOnce());
  stop();
  for (const spy of [close, closed, rest]) spy.mockRestore();
});

it('is closed by a second step back, even when both come at once', async () => {
  const first = ask();
  // The first call sets `open` before it awaits anything, so this one finds it, reports the step
  // back and dismisses the popover without data. The first then reports `no-clicked` but no step
  // back, hence one report, with `true`.
  await ask(true);
  await first;
  expect(document.querySelector('ion-popover:not(.overlay-hidden)')).toBeNull();
  expect(clicks()).toEqual(['no-clicked']);
  expect(telemetry.generateBackClickedTelemetry).toHaveBeenCalledExactlyOnceWith('library', 'home', true);
});
