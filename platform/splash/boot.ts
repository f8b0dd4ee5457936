// The script in the page itself: it has the splash drawn, loads the program, and shows a way out when the app doesn't start.
import { getCurrentWebViewPackageInfo, OLDEST_WEB_VIEW } from '../web-view';
import { hasFailed, inLanguage, languageAmong, noteFailure, START_FAILED } from './start';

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

function offerNewStart(): void {
  splash.querySelector('button')?.remove();
  add('button', again).onclick = () => {
    noteFailure();
    location.reload();
  };
}

async function tellFailure(error: Error): Promise<void> {
  clearTimeout(slow);
  const { versionName } = await getCurrentWebViewPackageInfo();
  const isTooOld = parseInt(versionName) < OLDEST_WEB_VIEW;
  if (!isTooOld) noteFailure();
  splash.querySelector('[role=progressbar]')?.remove();
  add('p', isTooOld ? tooOld : failed).role = 'alert';
  add('small', error.message, 'en');
  offerNewStart();
}

function run(): void {
  // Then the files come first, and the page is loaded again.
  if (!hasFailed()) import(__PROGRAM__).catch(tellFailure);
}

addEventListener(START_FAILED, (event) => void tellFailure((event as CustomEvent<Error>).detail));
const slow = setTimeout(offerNewStart, PATIENCE);
// The program would keep the browser from drawing. A page that nobody sees has no frames to wait for.
if (document.hidden) run();
else requestAnimationFrame(() => setTimeout(run));
