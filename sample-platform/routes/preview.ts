import { lessons } from '../content/library';
import { filesOf } from '../content/payloads';
import { Refusal, type Json, type Route } from '../http';
import { page } from '../pages';
import type { Content } from './content';
import type { Devices } from './devices';

const RAINFALL_PATH = '/weather/rainfall.html';
const RAINFALL = { Amrapur: 82, Himsagar: 41, Suryagarh: 12 };

/** The window's opener tells it where to go, and after how many ms. */
const REDIRECT = `<p>Taking you to the page…</p><script>
  const waiting = setInterval(() => {
    if (!/^https?:/i.test(window.redirectUrl ?? '')) return;
    clearInterval(waiting);
    opener = null;
    setTimeout(() => location.replace(redirectUrl), window.timetobethere);
  }, 50);
</script>`;

/** What the player asks for when it runs in a browser without the app, and the page to which the sample link leads. */
export const previewRoutes = (content: Content, devices: Devices): Route[] => [
  [
    'GET /api/content/v3/read/:id',
    'open',
    (call) => {
      const { id } = call.params;
      const record = content.read(id, call);
      if (!record) throw new Refusal(404, 'CONTENT_NOT_FOUND', 'There is no such content.');
      const wantsBody = call.url.searchParams.get('fields')?.split(',').includes('body');
      return { content: { ...record, code: id, ...(wantsBody && { body: documentOf(id) }) } };
    },
  ],
  // The sample platform has no dictionary.
  ['POST /api/language/v3/search', 'open', () => ({ count: 0, words: [] })],
  [
    'POST /api/data/v3/telemetry',
    'open',
    ({ json, now }) => {
      const events = json['events'] as Json[] | undefined;
      if (!Array.isArray(events)) throw new Refusal(400, 'INVALID_DATA_ERROR', 'The packet holds no events.');
      devices.add({ device: events[0]?.['context']?.did ?? '', received: new Date(now).toISOString(), events });
      return {};
    },
  ],
  [
    'POST /v1/url/fetchmeta',
    'open',
    ({ request, origin }) => {
      // It calls nobody, so it knows its own page only.
      if (!String(request['url']).endsWith(RAINFALL_PATH))
        throw new Refusal(404, 'URL_NOT_FOUND', 'The page is unknown.');
      return {
        'og:site_name': 'Weather Office',
        'og:title': 'Rainfall of the week',
        'og:description': 'How much rain has fallen in each district since Monday.',
        'og:image': `${origin}/pictures/water-link.svg`,
      };
    },
  ],
  ['GET /learn/redirect', 'open', () => page('Leaving Quorvel', REDIRECT)],
  [
    `GET ${RAINFALL_PATH}`,
    'open',
    () => {
      const lines = Object.entries(RAINFALL).map(([district, rain]) => `<p>${district}: <b>${rain} mm</b></p>`);
      return page('Rainfall of the week', `<h1>Rainfall of the week</h1>${lines.join('')}`);
    },
  ],
];

/** The document of an interactive lesson, as text. */
function documentOf(id: string): string | undefined {
  const lesson = lessons.get(id);
  const files = lesson ? filesOf(lesson) : {};
  const document = files['index.json'] ?? files['index.vkml'];
  return document && Buffer.from(document).toString();
}
