import { webAddress } from './address';
import { offeredReturn } from './offered-return';
import { PopUp } from './pop-up';
import type { OfferedReturn } from './return';
import { WindowClosedError } from './types';

/** Shows a provider's sign-in and answers the query of the address to which it returns. */
export async function untilReturn(url: string): Promise<string> {
  const start = new URL(webAddress(url));
  if (!start.searchParams.get('state')) start.searchParams.set('state', crypto.randomUUID());
  const end = start.searchParams.get('redirect_uri');
  const isEnd = ({ origin, pathname }: URL) => !end || end === origin + pathname;

  const tab = new PopUp(start.href, false);
  const over = new AbortController();
  const seen = new Promise<string>((resolve, reject) => {
    tab.onExit(() => reject(new WindowClosedError()));
    tab.onLoadStart((loaded) => {
      if (isEnd(new URL(loaded))) resolve(new URL(loaded).search.slice(1));
    });
  });
  const offered = offeredReturn((offer) => isEnd(new URL(offer.url)) && belongsTo(start, offer), over.signal);
  try {
    return await Promise.race([seen, offered]);
  } finally {
    over.abort();
    tab.close();
  }
}

/** The service worker can't tell from which window a return comes, and any site could send one with its own tokens. */
function belongsTo(start: URL, { url, referrer }: OfferedReturn): boolean {
  const hasState = new URL(url).searchParams.get('state') === start.searchParams.get('state');
  return hasState || referrer.startsWith(`${start.origin}/`);
}
