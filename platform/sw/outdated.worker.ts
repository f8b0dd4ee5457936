import { OUTDATED } from './messages';

declare const self: ServiceWorkerGlobalScope;

/** How the build names its scripts. */
const BUILT_SCRIPT = /^\/(content-player\/)?[\w-]+-[\w-]{8}\.js$/;

/** Whether a page wants to run a script of the app, in whichever version: the page may come from the browser's cache. */
export const isProgram = ({ destination }: Request, { pathname }: URL): boolean =>
  BUILT_SCRIPT.test(pathname) && ['script', 'worker'].includes(destination);

/** Tells the app's page when the server doesn't have the script any more: then only a newer version can go on. */
export async function programOrNotice(answer: Promise<Response>): Promise<Response> {
  const response = await answer;
  const isPage = response.headers.get('Content-Type')?.startsWith('text/html');
  if (response.status !== 404 && !isPage) return response;
  for (const page of await self.clients.matchAll()) page.postMessage(OUTDATED);
  return response;
}
