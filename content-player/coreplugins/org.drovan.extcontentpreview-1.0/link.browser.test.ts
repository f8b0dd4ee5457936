/*
 * Checks the link launcher in a running player, then the card and the course address on their own.
 * The first tests go through `play`, tapping what a user would tap and reading the telemetry
 * events; the others call `LinkCard` and `redirectUrl` directly.
 */
import { h, render } from 'preact';
import { expect, test } from 'vitest';
import { contentRecord, play } from '../../testing/play';
import { redirectUrl } from '../media/open-web-link';
import { LinkCard } from './renderer/link-card';

const LINK = 'https://example.org/rain';
const playLink = (artifactUrl: string) =>
  play({ content: contentRecord({ mimeType: 'text/x-url', contentData: { artifactUrl } }) });

test('in the app a tap on the card opens the link in the browser, which completes that play', async () => {
  const app = await playLink(LINK);
  await app.tap(/^No Preview available/);
  expect(app.opened).toEqual([LINK]);

  await app.tap('Menu');
  await app.tap('Replay');
  // Waits for the replay to begin, so that the end dispatched next belongs to the second play.
  await expect.poll(() => app.events('START')).toHaveLength(2);
  app.dispatch('renderer:telemetry:end');
  // The replay forgets that the link was opened, so it ends at 50 although the first play reached
  // 100.
  expect(app.events('END').map(({ edata }) => edata['summary'])).toEqual([[{ progress: 100 }], [{ progress: 50 }]]);
});

test.each(['javascript:alert(1)', 'file:///device/internal/', ''])(
  'the link "%s" ends in a message and a way out',
  async (link) => {
    const app = await playLink(link);
    await expect.poll(() => app.text()).toContain('Unable to open the Content');
    await app.tap('Exit');
    expect(app.closed).toBe(true);
  },
);

// Markup in a title has to show as plain text, and a title without a description falls back to the
// bare link.
test.each([
  [{ 'og:title': '<b>Rain</b>', 'og:description': 'Wet', 'og:site_name': 'Sky' }, 'Sky<b>Rain</b>Wet'],
  [{ 'og:title': 'Rain' }, `No Preview available${LINK}`],
])('the card of %j reads "%s"', (metadata, text) => {
  const card = document.createElement('div');
  render(h(LinkCard, { link: LINK, metadata, onOpen: () => undefined }), card);
  expect(card.textContent).toBe(text);
  expect(card.querySelector('img')).toBeNull();
});

// Course and batch are added only for a path below "/learn" that also names the content.
test.each([
  ['/learn/course/c1/b1/do_1', '#&courseId=c1#&batchId=b1#&contentId=do_1'],
  ['/learn/course/c1/b1', '#&contentId=do_1'],
  ['/play/course/c1/b1/do_1', '#&contentId=do_1'],
])('from the portal page %s the link gets %s', (path, ending) =>
  expect(redirectUrl(LINK, 'do_1', path)).toBe(LINK + ending),
);
