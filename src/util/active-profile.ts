import {
  type AuthService,
  type CachedItemRequestSourceFrom,
  type Profile,
  type ProfileService,
  ProfileType,
  type ServerProfile,
} from '@sdk';
import { ProfileConstants } from '@src/app/constants';
import { firstValueFrom } from 'rxjs';

/** Who uses the app, a signed-in user with the details that the platform keeps. */
export function activeProfile(profiles: Pick<ProfileService, 'getActiveSessionProfile'>): Promise<Profile> {
  return firstValueFrom(profiles.getActiveSessionProfile({ requiredFields: [...ProfileConstants.REQUIRED_FIELDS] }));
}

/** The signed-in user's id on the platform; nothing for a guest. */
export async function signedInUserId(auth: Pick<AuthService, 'getSession'>): Promise<string | undefined> {
  return (await firstValueFrom(auth.getSession()))?.userToken;
}

/** The platform's record of a user: the stored one if there is one, unless `from` asks for the server's. */
export function serverProfile(
  profiles: Pick<ProfileService, 'getServerProfilesDetails'>,
  userId: string,
  from?: CachedItemRequestSourceFrom,
): Promise<ServerProfile> {
  const requiredFields = [...ProfileConstants.REQUIRED_FIELDS];
  return firstValueFrom(profiles.getServerProfilesDetails({ userId, requiredFields, from }));
}

/** The profile has all that the library needs. */
export function isProfileComplete({ syllabus, board, grade, medium }: Partial<Profile> = {}): boolean {
  return !!(syllabus?.[0] && board?.length && grade?.length && medium?.length);
}

export const isAccessibleForNonStudentRole = (profileType?: string): boolean =>
  profileType === ProfileType.TEACHER || profileType === ProfileType.OTHER;
