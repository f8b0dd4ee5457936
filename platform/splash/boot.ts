// The script in the page itself: it has the splash drawn, loads the program, and shows a way out when the app doesn't start.
import { getCurrentWebViewPackageInfo, OLDEST_WEB_VIEW } from '../web-view';
import { inLanguage, languageAmong, START_FAILED } from './start';

/** Put in by the build: the program's address. */
declare const __PROGRAM__: string;
/** Put in by the build, by language. */
declare const __TEXTS__: Record<string, { failed: string; tooOld: string; again: string }>;

/** After this time a user may want to begin anew, although the app still loads. */
const PATIENCE = 30_000;

const splash = document.getElementById('splash')!;
const language = languageAmong(Object.keys(__TEXTS__));
const { failed, tooOld, again } = __TEXTS__[language];

function add(name: string, textContent: string, lang = language): HTMLElement {
  const element = document.createElement(name);
  splash.append(Object.assign(element, { textContent, ...inLanguage(lang) }));
  return element;
}

function offerNewStart(startAnew = () => location.reload()): void {
  splash.querySelector('button')?.remove();
  add('button', again).onclick = startAnew;
}

async function tellFailure(error: Error, startAnew?: () => void): Promise<void> {
  clearTimeout(slow);
  const { versionName } = await getCurrentWebViewPackageInfo();
  splash.querySelector('[role=progressbar]')?.remove();
  add('p', parseInt(versionName) < OLDEST_WEB_VIEW ? tooOld : failed).role = 'alert';
  add('small', error.message, 'en');
  offerNewStart(startAnew);
}

/** The browser may have kept a wrong answer, and would give it again. */
async function startWithFreshScripts(): Promise<void> {
  const loaded = performance.getEntriesByType('resource').map(({ name }) => name);
  const scripts = [__PROGRAM__, ...loaded.filter((name) => name.endsWith('.js'))];
  await Promise.allSettled(scripts.map(async (url) => (await fetch(url, { cache: 'reload' })).blob()));
  location.reload();
}

const run = () => import(__PROGRAM__).catch((error: Error) => tellFailure(error, startWithFreshScripts));

addEventListener(START_FAILED, (event) => void tellFailure((event as CustomEvent<Error>).detail));
const slow = setTimeout(offerNewStart, PATIENCE);
// The program would keep the browser from drawing. A page that nobody sees has no frames to wait for.
if (document.hidden) void run();
else requestAnimationFrame(() => setTimeout(run));
