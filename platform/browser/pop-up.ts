import { webAddress } from './address';
import { PAGE_MESSAGE, RETURN_LANGUAGE, RETURN_PATH } from './return';
import type { ReservedWindow } from './types';
import { WatchedWindow } from './watched-window';

const SIZE = 'popup,width=480,height=760';
/** How often a window is asked where it is, and whether the user has closed it: no event tells. */
const GLANCE = 100;
/** How long a closed window waits to be used again. */
const LINGER = 1500;

function openWindow(address: string, features?: string): Window {
  const opened = window.open(address, '_blank', features);
  if (!opened) throw new Error('The browser did not open the window. Allow pop-ups for this app and try again.');
  return opened;
}

/** A window whose pages can't reach back into the app. */
export function openForeign(address: string, features?: string): Window {
  const opened = openWindow(address, features);
  opened.opener = null;
  return opened;
}

/** Nothing while a page of another origin is shown. */
function pageOf(opened: Window): Document | undefined {
  try {
    return opened.document;
  } catch {
    return undefined;
  }
}

/**
 * A window of the app beside its page. It reports the pages of the app's own origin, which needn't know of it; only the
 * return page of a sign-in speaks up by itself, since it clears its address at once.
 */
export class PopUp extends WatchedWindow {
  /** A sign-in may close a window and open the next without another tap, which browsers refuse: the closed one serves again. */
  private static spare?: Window;
  private static lingering?: ReturnType<typeof setTimeout>;

  private readonly window: Window;
  private readonly glances: ReturnType<typeof setInterval>;
  private isOpen = true;
  /** The page that was there at the last glance. In a window that serves again it is the last one of its former use. */
  private seen?: Document;

  constructor(
    url: string,
    private readonly isForeign: boolean,
  ) {
    super();
    this.seen = PopUp.spare && pageOf(PopUp.spare);
    this.window = isForeign ? openForeign(url, SIZE) : (PopUp.takeSpare(url) ?? openWindow(url, SIZE));
    localStorage.setItem(RETURN_LANGUAGE, document.documentElement.lang);
    this.glances = setInterval(() => this.glance(), GLANCE);
    window.addEventListener('message', this.hear);
  }

  static reserve(waitingText: string): ReservedWindow {
    const reserved = openWindow('about:blank', SIZE);
    const { head, body } = reserved.document;
    head.innerHTML = '<meta name="viewport" content="width=device-width, initial-scale=1">';
    body.style.cssText = 'margin-top: 40vh; font-family: sans-serif; text-align: center';
    body.textContent = waitingText;
    PopUp.spare?.close();
    PopUp.spare = reserved;
    return { isClosed: () => reserved.closed, focus: () => reserved.focus(), close: () => reserved.close() };
  }

  navigate(url: string): void {
    this.window.location.href = webAddress(url);
  }

  close(): void {
    if (!this.isOpen) return;
    if (this.isForeign) this.window.close();
    else PopUp.keepSpare(this.window);
    this.end();
  }

  private glance(): void {
    if (this.window.closed) return this.end();
    const page = pageOf(this.window);
    if (!page || page === this.seen) return;
    this.seen = page;
    const { protocol, pathname, search, href } = new URL(page.URL);
    const isClearedReturn = pathname === RETURN_PATH && !search;
    if (protocol !== 'about:' && !isClearedReturn) this.reportLoadStart(href);
  }

  private readonly hear = ({ source, origin, data }: MessageEvent): void => {
    const isOurs = source === this.window && origin === location.origin && data?.type === PAGE_MESSAGE;
    if (isOurs) this.reportLoadStart(String(data.url));
  };

  private end(): void {
    this.isOpen = false;
    clearInterval(this.glances);
    window.removeEventListener('message', this.hear);
    this.reportExit();
  }

  private static takeSpare(url: string): Window | undefined {
    const spare = PopUp.spare;
    PopUp.spare = undefined;
    if (!spare || spare.closed) return undefined;
    spare.location.href = url;
    return spare;
  }

  private static keepSpare(closed: Window): void {
    PopUp.spare?.close();
    PopUp.spare = closed;
    clearTimeout(PopUp.lingering);
    PopUp.lingering = setTimeout(() => {
      if (PopUp.spare !== closed) return;
      PopUp.spare = undefined;
      closed.close();
    }, LINGER);
  }
}

/**
 * A page can't clear another site's cookies, and with them the login site would let the next person in as the former
 * user. So each of its pages is told, in the words of OpenID Connect, to ask for the password all the same.
 */
export class FreshLoginPopUp extends PopUp {
  constructor(url: string) {
    super(withLoginPrompt(url), false);
  }

  override navigate(url: string): void {
    super.navigate(withLoginPrompt(url));
  }
}

function withLoginPrompt(url: string): string {
  const address = new URL(webAddress(url));
  // A platform may ask for more than that, such as "consent", which some servers want before they give a refresh token.
  const prompts = new Set(address.searchParams.get('prompt')?.match(/\S+/g)).add('login');
  address.searchParams.set('prompt', [...prompts].join(' '));
  address.search = address.searchParams.toString().replaceAll('+', '%20');
  return address.href;
}
