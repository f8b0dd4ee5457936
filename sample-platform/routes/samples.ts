/*
 * Offers things to try the app with: a page of QR codes, links and downloads, the downloads
 * themselves, and the page behind a certificate's code. The FILES table drives both the list on
 * the page and the download route, so a new entry there appears in the list and can be fetched at
 * once. File contents are made when they are asked for, with the origin of that call, and not when
 * the module loads.
 */
import encodeQR from 'qr';
import { APP_HEADERS } from '../app-files';
import { collections } from '../content/library';
import { contentPackage } from '../content/packages';
import { storedFile } from '../content/payloads';
import { SAMPLE_CODES } from '../data/codes';
import { SAMPLE_LINKS } from '../data/links';
import { FileReply, Reply, type Call, type Route } from '../http';
import { escapeHtml, page } from '../pages';

/**
 * The assertion holds only while the ids in FILES belong to content that contentPackage can pack.
 * An id it does not know would fail at download, not at start.
 */
const packageOf = (id: string, { origin }: Call) => contentPackage(id, { pkgVersion: 1, isOutline: false, origin })!;
/**
 * The name comes from the path, but this runs only after the route has found that name in FILES,
 * so it is one of the listed archive names.
 */
const archive = ({ params }: Call) => storedFile(`archives/${params['name']}`);

/** What a friend's phone would hand over, by the name of the file. */
const FILES = new Map<string, [meaning: string, make: (call: Call) => Uint8Array]>([
  ['lesson.vkar', ['A lesson', (call) => packageOf('food-groups', call)]],
  ['textbook.vkar', ['A textbook', (call) => packageOf('science6', call)]],
  ['course.vkar', ['A course', (call) => packageOf('storytelling', call)]],
  ['truncated.vkar', ['A package that was cut off', (call) => packageOf('food-groups', call).subarray(0, 2000)]],
  ['class.vkpr', ['Two pupils and their group', archive]],
  ['telemetry.psa', ['Telemetry of another phone', archive]],
  ['telemetry.zip', ['The same in its newer form', archive]],
  ['note.txt', ['A file that the app refuses', () => Buffer.from('Bring your textbook on Monday.\n')]],
]);

const STYLE = `<style>
  body { max-width: 60rem; }
  h2 { margin: 2rem 0 0; font-size: 1.1rem; }
  .codes { display: grid; grid-template-columns: repeat(auto-fill, minmax(8.5rem, 1fr)); gap: 2rem 1.5rem; }
  figure { margin: 0; text-align: center; }
  figure a { display: block; font-weight: 600; }
  figure svg { display: block; shape-rendering: crispEdges; }
  li { margin-bottom: 0.5rem; }
</style>`;

/** The link opens a tab of its own, as one in a message would. */
const figure = (address: string, title: string, note = '') => `<figure>
  <a href="${escapeHtml(address)}" target="_blank" rel="noreferrer">${encodeQR(address, 'svg')}${escapeHtml(title)}</a>
  <span class="note">${escapeHtml(note)}</span>
</figure>`;

function samplesPage({ origin }: Call): Reply {
  // Each figure uses one address twice: as it is for the QR picture, and escaped for the link
  // around it.
  const codes = SAMPLE_CODES.map(({ code, meaning }) => figure(`${origin}/zorv/${code}`, code, meaning));
  // Everything from the placeholder to the end of the address is encoded as one value, because it
  // is an address nested in another. An ending of {origin}/a?b=1 gets the real origin first and
  // then reads …%2Fa%3Fb%3D1, so its question mark can not end up in the outer query.
  const links = SAMPLE_LINKS.map(({ meaning, address }) =>
    figure(
      origin + address.replace(/\{origin\}.*/, (link) => encodeURIComponent(link.replace('{origin}', origin))),
      meaning,
    ),
  );
  // Names and meanings go into the markup unescaped, which works because they are constants of
  // FILES. Text from elsewhere would need escapeHtml, as in figure.
  const files = [...FILES].map(
    ([name, [meaning]]) =>
      `<li><a href="/samples/${name}" download>${name}</a> <span class="note">${meaning}</span></li>`,
  );
  return page(
    'Codes, links and files to try',
    `${STYLE}<h1>Codes, links and files to try</h1>
      <p>Scan a picture with <a href="/" target="_blank">the app</a>, or click it: it opens in the tab where the app runs.</p>
      <h2>Codes in printed books</h2><div class="codes">${codes.join('')}</div>
      <h2>Links</h2><div class="codes">${links.join('')}</div>
      <h2>Files</h2><p>Save one and drop it on the app's window, or share it with the installed app.</p>
      <ul>${files.join('')}</ul>`,
  );
}

/** The page that the code on a certificate leads to. Here its id is that of the course. */
function certificatePage({ params: { id } }: Call): Reply {
  const course = collections.get(id);
  const verdict = course
    ? `<h1>This certificate is genuine</h1><p>It was given for the course “${escapeHtml(course.title)}”.</p>`
    : '<h1>This certificate is not known</h1>';
  const more = '<a class="button" href="/explore-course">Explore more courses</a>';
  // An unknown id gets a page for people to read too, but with status 404.
  const reply = page('Certificate', verdict + more, course ? 200 : 404);
  // As the app's own pages have it: else its window would be lost to the app on the way to them.
  reply.headers['Cross-Origin-Opener-Policy'] = APP_HEADERS['Cross-Origin-Opener-Policy'];
  return reply;
}

/** For people who try the app: what would reach it from outside. */
export const sampleRoutes: Route[] = [
  ['GET /samples', 'open', samplesPage],
  [
    'GET /samples/:name',
    'open',
    (call) => {
      // The fallback to an empty list leaves make undefined for a name that is not in the table,
      // which leads to the 404 below.
      const [, make] = FILES.get(call.params['name']) ?? [];
      return make ? new FileReply(make(call), 'application/octet-stream') : new Reply(404);
    },
  ],
  ['GET /certs/:id', 'open', certificatePage],
];
