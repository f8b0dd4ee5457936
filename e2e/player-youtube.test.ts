/*
 * Plays a YouTube film in the content player and follows it through the telemetry events that the
 * player sends. The film sits in nested frames: the player's frame holds an embed page, which
 * holds the service's own frame with the video. The tests cover normal playing, forged messages, a
 * service that refuses and one that never answers.
 */
import { expect, test } from '@playwright/test';
import { contentRecord, holdTime, playInFrame } from './stand-in-app';

const content = contentRecord({ mimeType: 'video/x-youtube', contentData: { artifactUrl: 'https://youtu.be/abc_1' } });

test('a YouTube film plays, pauses while it is covered and ends, and only its embed page is believed', async ({
  page,
}) => {
  const { app, frame, events } = await playInFrame(page, { content, config: { heartBeatTime: 400 } });
  const service = frame.frameLocator('iframe').locator('#youtubeIframe');
  const film = service.contentFrame().locator('video');
  // Events of other pages give false and those without a subtype give undefined. Both become an
  // empty list, which flatMap drops, so only the film's own doings remain, in order.
  const doings = async () =>
    (await events('INTERACT')).flatMap(({ edata }) => (edata['pageid'] === 'youtubestage' && edata['subtype']) || []);
  const heartbeats = async () => (await events()).filter(({ edata }) => edata['type'] === 'HEARTBEAT').length;

  // First, since the browser takes a look into the embed page for a touch, after which any film may start.
  await expect.poll(doings).toEqual(['PLAY', 'PLAY']);
  await expect(service).toHaveAttribute('src', /\/embed\/abc_1\?enablejsapi=1&origin=http%3A/);
  // The service's script must not run beside the app's storage.
  expect(await service.evaluate(() => location.origin)).not.toBe(new URL(page.url()).origin);
  await expect.poll(heartbeats).toBeGreaterThan(0);
  // The two messages come from a window other than the embed page, so they must change nothing.
  // Only hiding the frame may add to the list, and it adds a single PAUSE.
  await app.evaluate((app) => {
    app.window.postMessage(JSON.stringify({ eid: 'end' }), '*');
    app.window.postMessage('pause.youtube', '*');
    app.frame.hidden = true;
  });
  await expect.poll(doings).toEqual(['PLAY', 'PLAY', 'PAUSE']);
  await expect.poll(() => events('INTERRUPT')).toHaveLength(1);

  // Half a second before the end, the film finishes soon after the frame is shown again.
  await film.evaluate((video: HTMLVideoElement) => void (video.currentTime = video.duration - 0.5));
  await app.evaluate((app) => void (app.frame.hidden = false));
  await expect(frame.getByText('You just completed')).toBeVisible();
  // The first three doings were checked above. What follows is the resumed PLAY and the STOP at
  // the end, and a single END shows that the forged one did not count.
  expect((await doings()).slice(3)).toEqual(['PLAY', 'STOP']);
  expect(await events('END')).toHaveLength(1);
});

test('the embed page says when the video service is out of reach', async ({ page }) => {
  await page.route('**/iframe_api', (route) => route.abort());
  const { frame } = await playInFrame(page, { content });
  await expect(frame.frameLocator('iframe').getByRole('alert')).toContainText("can't be reached");
  await expect(frame.getByRole('button', { name: 'Menu' })).toBeVisible();
});

for (const [server, address] of [
  ['the platform', '**/youtube.html?*'],
  ['the video service', '**/iframe_api'],
]) {
  test(`a film of which ${server} says nothing says so, and plays when it speaks`, async ({ page }) => {
    // The handler neither answers nor aborts, so the request stays open: silence, unlike the
    // refusal in the test above.
    await page.route(address, () => undefined);
    // Time must be held before the player loads, so that its waiting can be hurried along
    // afterwards.
    const hurry = await holdTime(page);
    const { frame, events } = await playInFrame(page, { content });
    await hurry(10);
    await expect(frame.getByRole('alert')).toContainText('Internet not available.');
    await expect(frame.getByRole('alert').getByRole('button', { name: 'Exit' })).toBeVisible();
    await page.unroute(address);
    await expect.poll(async () => (await events('INTERACT')).map(({ edata }) => edata['subtype'])).toContain('PLAY');
    await expect(frame.getByRole('alert')).toBeHidden();
  });
}
