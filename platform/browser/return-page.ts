// The script of the page to which a sign-in returns. The build puts it into that page, with nothing of the app around it.
import { ANY_RETURN, type OfferedReturn, PAGE_MESSAGE, RETURN_CHANNEL, RETURN_LANGUAGE } from './return';

/** By language: what is shown while the app may still close this window, and what when nobody has heard of the return. */
declare const __RETURN_TEXTS__: Record<string, [waiting: string, unheard: string]>;

const PATIENCE = 3000;

const { href: url, search, pathname, origin } = location;
// A reload would send the code to the server, whose log it has no business in.
history.replaceState(null, '', pathname);

const wanted = localStorage.getItem(RETURN_LANGUAGE) || navigator.language.slice(0, 2);
const language = wanted in __RETURN_TEXTS__ ? wanted : 'en';
const [waiting, unheard] = __RETURN_TEXTS__[language]!;
document.documentElement.lang = language;
document.documentElement.dir = language === 'ur' ? 'rtl' : 'ltr';
const show = (text: string) => (document.querySelector('p')!.textContent = text);

if (search) {
  show(waiting);
  tellApp();
  setTimeout(show, PATIENCE, unheard);
} else {
  // The user has signed out, or loaded a page again whose code is gone.
  close();
  show(unheard);
}

/** The page that has opened this window hears it at once. If it was reloaded meanwhile, its next start asks for it. */
function tellApp(): void {
  (opener as Window | null)?.postMessage({ type: PAGE_MESSAGE, url }, origin);
  const offer: OfferedReturn = { id: crypto.randomUUID(), url, referrer: document.referrer };
  const channel = new BroadcastChannel(RETURN_CHANNEL);
  channel.onmessage = ({ data }) => {
    if (data === ANY_RETURN) channel.postMessage(offer);
    if (data === offer.id) close();
  };
  channel.postMessage(offer);
}
