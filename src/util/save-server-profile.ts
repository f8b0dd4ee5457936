import type { ProfileService, UpdateServerProfileInfoRequest } from '@sdk';
import { firstValueFrom } from 'rxjs';

/** Changes the user's record on the platform. Fails also when the platform answers, but not with a yes. */
export async function saveServerProfile(
  profiles: ProfileService,
  request: UpdateServerProfileInfoRequest,
): Promise<void> {
  const { response } = await firstValueFrom(profiles.updateServerProfile(request));
  if (response !== 'SUCCESS') throw new Error(`The platform answered the update with "${response}"`);
}
