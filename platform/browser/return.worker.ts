import { type OfferedReturn, PAGE_MESSAGE, RETURN_CHANNEL, RETURN_PATH } from './return';

/** How long a return waits for the app to take it. */
const PATIENCE = 3000;

const PAGE = `<!doctype html>
<html lang="en">
  <meta name="viewport" content="width=device-width, initial-scale=1" />
  <meta name="referrer" content="no-referrer" />
  <link rel="icon" href="data:," />
  <title>Quorvel</title>
  <script>
    opener?.postMessage({ type: '${PAGE_MESSAGE}', url: location.href }, location.origin);
    history.replaceState(null, '', location.pathname);
  </script>
  <p style="margin: 40vh 1rem 0; font: 1rem system-ui; text-align: center">You can close this window.</p>
</html>`;

export const isSignInReturn = (request: Request, url: URL): boolean =>
  request.mode === 'navigate' && url.pathname === RETURN_PATH;

/**
 * The app's own end of a sign-in, whatever server it ran on. Tokens in the address go to the app without a page: the browser
 * writes the address of every page that it shows into its history, where no script can reach it.
 */
export async function signInReturn({ url, referrer }: Request): Promise<Response> {
  const { searchParams } = new URL(url);
  const hasTokens = searchParams.has('access_token') || searchParams.has('refresh_token');
  if (hasTokens && (await isTaken({ id: crypto.randomUUID(), url, referrer })))
    return new Response(null, { status: 204 });
  return new Response(PAGE, { headers: { 'Content-Type': 'text/html; charset=utf-8', 'Cache-Control': 'no-store' } });
}

function isTaken(offer: OfferedReturn): Promise<boolean> {
  const channel = new BroadcastChannel(RETURN_CHANNEL);
  return new Promise<boolean>((resolve) => {
    channel.onmessage = ({ data }) => data === offer.id && resolve(true);
    setTimeout(resolve, PATIENCE, false);
    channel.postMessage(offer);
  }).finally(() => channel.close());
}
