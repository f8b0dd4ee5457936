import { appFile, isAppFile } from '../sw/store';
import { type OfferedReturn, RETURN_CHANNEL, RETURN_PAGE, RETURN_PATH } from './return';

/** How long a return waits for the app to take it. */
const PATIENCE = 3000;

export const isSignInReturn = (request: Request, url: URL): boolean =>
  request.mode === 'navigate' && url.pathname === RETURN_PATH;

/**
 * The app's own end of a sign-in, whatever server it ran on: no code reaches the app's server. Tokens in the address go to
 * the app without a page: the browser writes the address of every page that it shows into its history, where no script can
 * reach it.
 */
export async function signInReturn({ url, referrer }: Request): Promise<Response> {
  const { searchParams } = new URL(url);
  const hasTokens = searchParams.has('access_token') || searchParams.has('refresh_token');
  if (hasTokens && (await isTaken({ id: crypto.randomUUID(), url, referrer })))
    return new Response(null, { status: 204 });
  const page = await (isAppFile(RETURN_PAGE) ? appFile(RETURN_PAGE) : fetch(RETURN_PAGE));
  // Without the server's other headers: one of them would cut the page off from the app that has opened its window.
  const headers = { 'Content-Type': 'text/html; charset=utf-8', 'Cache-Control': 'no-store' };
  return new Response(page.body, { status: page.status, headers });
}

function isTaken(offer: OfferedReturn): Promise<boolean> {
  const channel = new BroadcastChannel(RETURN_CHANNEL);
  return new Promise<boolean>((resolve) => {
    channel.onmessage = ({ data }) => data === offer.id && resolve(true);
    setTimeout(resolve, PATIENCE, false);
    channel.postMessage(offer);
  }).finally(() => channel.close());
}
