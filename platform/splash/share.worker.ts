import { receive } from './inbox';
import { INBOX, NO_ROOM, RECEIVED, UNKNOWN_SENDER } from './received';

/** The share target of the web manifest. */
export const isShare = ({ method }: Request, { pathname }: URL): boolean =>
  method === 'POST' && pathname === '/share-target';

/** For the service worker: stores the files that another app shares, and leads to the app, which imports them. */
export async function takeShare(request: Request): Promise<Response> {
  const app = new URL('/', location.origin);
  // A form on any web page can post here too.
  const isFromWeb = /^https?:/.test(request.referrer) && !request.referrer.startsWith(app.href);
  const form = isFromWeb ? new FormData() : await request.formData().catch(console.error);
  // The app tells of it as of any file whose copy isn't there.
  if (!form) app.searchParams.append(RECEIVED, `${INBOX}${crypto.randomUUID()}/file.vkar`);
  for (const file of form?.getAll('files') ?? []) {
    if (!(file instanceof File)) continue;
    const { filePath, hasNoRoom } = await receive(file);
    app.searchParams.append(hasNoRoom ? NO_ROOM : RECEIVED, filePath);
  }
  // A page that hides its address looks like an app that gives none.
  if (!request.referrer && app.search) app.searchParams.set(UNKNOWN_SENDER, 'true');
  return Response.redirect(app, 303);
}
