import { firstValueFrom } from 'rxjs';
import { NetworkError, type ApiService, type Request } from './types';

/**
 * Sends a request that only the platform can answer, and answers the body of its reply. Public networks send their
 * sign-in page in the place of any reply, with status 200: fails with `NetworkError` then, as nothing has arrived.
 */
export async function askPlatform<T>(api: ApiService, request: Request): Promise<T> {
  const { body } = await firstValueFrom(api.fetch<T>(request));
  const isPage = typeof body === 'string' && body.trimStart().startsWith('<');
  if (isPage) throw new NetworkError(`${request.path} was not answered by the platform`);
  return body;
}
