import { isInApp } from '../../../host/page';
import { webService } from '../../../host/web-service';

/** What a page says of itself in its Open Graph properties. */
export type LinkMetadata = Partial<Record<`og:${'site_name' | 'title' | 'description' | 'image'}`, string>>;

const extContentMetaPath = '/v1/url/fetchmeta';

/** Asks the portal about a link. Empty when that fails, and in the app, which has no portal behind it. */
export async function getExtUrlMeta(url: string): Promise<LinkMetadata> {
  if (isInApp) return {};
  try {
    const answer = await webService.callApi(extContentMetaPath, 'POST', {}, JSON.stringify({ request: { url } }));
    return (answer as { result?: LinkMetadata }).result ?? {};
  } catch (error) {
    console.error('Failed: getExtUrlMeta()', error);
    return {};
  }
}
