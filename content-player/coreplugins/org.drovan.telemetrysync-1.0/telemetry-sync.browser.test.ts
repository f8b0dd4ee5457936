/*
 * Runs a preview in a frame whose fetch is replaced, and follows the events from the queue through
 * a failed post to the one that carries them again. A table of user agents then checks how the
 * browser and its version are read for the device id.
 */
import { expect, it, onTestFinished } from 'vitest';
import { addPlainLauncher, PLAIN, plainSettings, type Untyped } from '../../testing/plain-launcher';
import type { SentEvent } from '../../testing/play';
import { detectClient } from './renderer/client';

it('a preview posts its events in batches, and keeps those of a post that failed', async () => {
  const frame = Object.assign(document.createElement('iframe'), { src: '/content-player/preview.html?webview=true' });
  onTestFinished(() => frame.remove());
  await new Promise((loaded) => document.body.appendChild(frame).addEventListener('load', loaded));
  const page: Untyped = frame.contentWindow;
  const posts: { url: string; headers: unknown; events: SentEvent[] }[] = [];
  page.fetch = async (url: string, { headers, body }: RequestInit) => {
    posts.push({ url, headers, ...JSON.parse(body as string) });
    // Only the first post fails, so its events have to turn up in the second.
    return Response.json({}, { status: posts.length === 1 ? 503 : 200 });
  };
  addPlainLauncher(page);
  const metadata = { identifier: 'do_1', mimeType: PLAIN };
  page.initializePreview({ metadata, data: {}, config: plainSettings, context: { authToken: 'token' } });
  await expect.poll(() => page.TelemetryService.instance?.telemetryStartActive()).toBe(true);

  // START and the first nine taps make up the batch of ten; the last two taps stay queued.
  for (let tap = 0; tap < 11; tap++) page.TelemetryService.interact('TOUCH', `tap ${tap}`);
  expect(posts.map(({ events }) => events.length)).toEqual([10]);
  await expect.poll(() => page.DrovanRendererAPI.getPluginObjs('org.drovan.telemetrysync').unsent).toHaveLength(10);
  // Leaving adds END, which sends at once: ten failed events, two taps and END make thirteen.
  page.exitApp();
  expect(posts[1]).toMatchObject({ url: '/api/data/v3/telemetry', headers: { Authorization: 'Bearer token' } });
  expect(posts[1].events.map(({ eid }) => eid)).toEqual(['START', ...Array(11).fill('INTERACT'), 'END']);
  expect(posts[1].events[0].context).toMatchObject({
    did: expect.stringMatching(/^\w{32}$/),
    sid: expect.stringMatching(/^\w{32}$/),
  });
});

// The first agent names Safari as well, but Chrome is looked for earlier. An agent without a known
// mark falls back to appName and the number at the start of appVersion, so "5.0 (X11)" gives "5".
it.each([
  ['Mozilla/5.0 Chrome/120.0.1 Safari/537.36', 'chrome', '120.0.1'],
  ['Mozilla/5.0 Version/17.1 Safari/605', 'safari', '17.1'],
  ['Mozilla/4.0 (compatible; MSIE 9.0; Windows)', 'IE', '9.0'],
  ['Lynx', 'Netscape', '5'],
])('knows the browser of "%s"', (userAgent, browser, browserver) => {
  const client = detectClient({ userAgent, appName: 'Netscape', appVersion: '5.0 (X11)', platform: 'Linux' });
  expect(client).toEqual({ browser, browserver, os: 'Linux' });
});
