/*
 * Drives the overlay in a browser through a plain play, and checks what a user and the other
 * plugins would notice. Each test starts its own play, sends bus events or taps buttons by their
 * label, and then compares button states, computed styles, recorded telemetry or the bus events
 * that were heard. Drawing follows a change of state with a delay, so what is on the screen is
 * mostly polled, while answers of the back button are read at once.
 */
import { describe, expect, it } from 'vitest';
import { playPlain } from '../../testing/plain-launcher';
import type { Play } from '../../testing/play';

/**
 * The ids keep the order in which they were recorded, so comparing the list also checks the
 * sequence of touches.
 */
const touched = (app: Play) => app.events('INTERACT').map(({ edata }) => edata['id']);

/**
 * The returned array is still empty and fills as events arrive, so this has to be called before
 * the tap that is to be observed.
 */
function listen({ page }: Awaited<ReturnType<typeof playPlain>>, ...types: string[]): string[] {
  const heard: string[] = [];
  for (const type of types) page.EventBus.addEventListener(type, () => heard.push(type));
  return heard;
}

describe('the menu', () => {
  it('replays the content with its sound on again, under the label of the configuration', async () => {
    const app = await playPlain({ config: { languageInfo: { replay: 'Phir se' } } });
    await app.tap('Menu');
    await app.tap('Sound on');
    await expect.poll(() => app.text()).toContain('Sound off');
    await app.tap('Phir se');
    await expect.poll(() => app.events('START')).toHaveLength(2);
    // The mute id names the state after the tap. Replay closes the menu before it asks for the
    // content to be closed, hence the order of the last two.
    expect(touched(app)).toEqual(['pc_menuopen', 'pc_mute', 'pc_menuclose', 'pe_replay']);
    expect(app.events('END')).toHaveLength(1);
    // The sound was switched off above. It is the replay event that switches it on again.
    expect(app.page.DrovanRendererAPI.isAudioMuted()).toBe(false);
  });

  it("has the teacher's note of a stage that has one", async () => {
    const app = await playPlain();
    await app.tap('Menu');
    await expect.poll(() => app.button("Teacher's Note")?.disabled).toBe(true);
    app.dispatch('sceneEnter', { _id: 'one', params: { instructions: 'Count <b>aloud</b>' } });
    await expect.poll(() => app.button("Teacher's Note")?.disabled).toBe(false);
    await app.tap("Teacher's Note");
    // The tags appear as written, because the note is drawn as text and not as markup.
    await expect.poll(() => app.text()).toContain('Count <b>aloud</b>');
    app.back();
    await app.tap('Menu');
    // Waits until the reopened menu is drawn. Otherwise the next check could pass merely because
    // nothing is there yet.
    await expect.poll(() => app.text()).toContain('Replay');
    expect(app.text()).not.toContain('Count');
  });
});

it('back closes a popup, then the menu, and only then is left to the app', async () => {
  const app = await playPlain();
  await app.tap('Menu');
  app.dispatch('overlayGoodJob', 'on');
  // The popup was opened over the menu, so the first call closes the popup, the second the menu,
  // and the third finds nothing to close.
  expect([app.back(), app.back(), app.back()]).toEqual([true, true, false]);
  expect(touched(app)).toEqual(['pc_menuopen', 'pc_popupclose', 'pc_menuclose']);

  // A popup that is withdrawn by its event, without any tap, must release the back button as well.
  app.dispatch('overlayTryAgain', 'on');
  app.dispatch('overlayTryAgain', 'off');
  expect(app.back()).toBe(false);
  await app.tap('Menu');
  app.dispatch('renderer:content:end');
  expect(app.back()).toBe(false);
});

it('the second of a double tap on "Submit" does not close the verdict that the first has opened', async () => {
  const app = await playPlain();
  const { document } = app;
  const reached = new Promise<string | undefined>((resolve) => {
    // Reacts to the change of the document itself, so the position is examined as soon as the
    // dialog has been inserted, which is when a quick second tap could arrive.
    const observer = new MutationObserver(() => {
      const submit = app.button('SUBMIT')?.getBoundingClientRect();
      if (document.querySelector('[role="dialog"]')) resolve(document.elementFromPoint(submit!.x, submit!.y)?.id);
    });
    observer.observe(document.body, { subtree: true, childList: true });
  });
  app.dispatch('overlaySubmit', 'enable');
  app.dispatch('overlayGoodJob', 'on');
  // The point must belong to the overlay element itself. On the backdrop, a click would close the
  // popup.
  expect(await reached).toBe('overlay');
});

// Each row holds the label to tap, the event with its target that brings the button up, and the
// bus events expected in their order.
it.each<[string, [string, unknown?], string[]]>([
  ['SUBMIT', ['overlaySubmit', 'enable'], ['actionDefaultSubmit', 'submitClick']],
  ['SUBMIT', ['overlaySubmit', 'disable'], []],
  ['Next', ['overlayGoodJob', 'on'], ['actionNavigateSkip', 'skipClick']],
  ['Try Again', ['overlayTryAgain', 'on'], ['retryClick']],
  ['Close', ['renderer:contentclose:show'], ['renderer:content:end', 'actionContentClose']],
  ['Previous', ['renderer:navigation:load', { tempName: '' }], ['actionNavigatePrevious', 'previousClick']],
])('a tap on %s after %j sends %j', async (name, event, sent) => {
  const app = await playPlain();
  // The submit event is listened to in every row, so that the disabled button is shown to send
  // nothing. The set prevents a second listener in the row that expects this event, which would
  // record it twice.
  const heard = listen(app, ...new Set(['actionDefaultSubmit', ...sent]));
  app.dispatch(...event);
  await app.tap(name);
  expect(heard).toEqual(sent);
});

it('the arrows follow the layout and the state, and go with the content', async () => {
  const app = await playPlain();
  // Gives undefined for an arrow that is not on the page.
  const opacities = () =>
    ['Previous', 'Next'].map(app.button, app).map((arrow) => arrow && app.window.getComputedStyle(arrow).opacity);
  // The steps build on each other: the previous arrow dimmed to 0.4 in the third step stays dimmed
  // until the content is cleaned away.
  const steps: [[string, unknown?], (string | undefined)[]][] = [
    [['renderer:next:show'], [undefined, undefined]],
    [
      ['renderer:navigation:load', { tempName: '' }],
      ['1', '1'],
    ],
    [['renderer:previous:show'], ['0.4', '1']],
    [
      ['overlayNext', 'off'],
      ['0.4', undefined],
    ],
    [
      ['renderer:navigation:load', { tempName: 'navigationTop' }],
      ['0.4', '1'],
    ],
    [['renderer:launcher:clean'], [undefined, undefined]],
  ];
  for (const [event, expected] of steps) {
    app.dispatch(...event);
    await expect.poll(opacities, { message: event[0] }).toEqual(expected);
  }
});

// The shorter side counts as the height whichever way the window is held. For 399 by 1858 the
// width is 399 * 16 / 9 = 709.333 and the height 399. For 1024 by 768 the result 1365.3 exceeds
// the longer side, so the width is 1024 and the height 576. The top margin is minus half the
// height.
it.each<[[number, number], string[]]>([
  [
    [399, 1858],
    ['709.333px', '399px', '-199.5px'],
  ],
  [
    [1024, 768],
    ['1024px', '576px', '-288px'],
  ],
])('fits a box of 16:9 into %j when it is asked to', async (size, box) => {
  const app = await playPlain({ size });
  app.dispatch('render:overlay:applyStyles');
  const { style } = app.document.getElementById('overlay')!;
  // Polled because the styles are set in a timeout after the event.
  await expect.poll(() => [style.width, style.height, style.marginTop]).toEqual(box);
});

it('is not there when the configuration switches it off, and plugins switch the sound without it', async () => {
  const app = await playPlain({ config: { overlay: { showOverlay: false } } });
  expect(app.button('Menu')).toBeUndefined();
  const { muteAudio, unMuteAudio, isAudioMuted } = app.page.DrovanRendererAPI;
  // Reads the state directly after each call, giving true for muting and false for unmuting.
  expect([muteAudio, unMuteAudio].map((change) => (change(), isAudioMuted()))).toEqual([true, false]);
});
