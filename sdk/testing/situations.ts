// Situations that tests begin in. Each function stands alone and imports only types: the roads in e2e/ send its text
// into the page of the built app.
import type { ContentHierarchyNode } from '../content/types';
import type { ProfileSource, ProfileType } from '../profile/types';
import type { QuorvelSdk } from '../quorvel-sdk';

/** Stores these preferences. */
export async function prefer({ sharedPreferences }: QuorvelSdk, values: Record<string, string>): Promise<void> {
  for (const [key, value] of Object.entries(values)) await sharedPreferences.putString(key, value).forEach(() => 0);
}

/** Makes the user a guest who has been through the first start: English, class 6 of Vasantpur, living in Amrapur. */
export async function passFirstStart(sdk: QuorvelSdk, userType: `${ProfileType}`): Promise<void> {
  let uid = '';
  await sdk.profileService.getActiveProfileSession().forEach((session) => (uid = session.uid));
  await sdk.profileService
    .updateProfile({
      uid,
      handle: 'Guest1',
      profileType: userType as ProfileType,
      source: 'local' as ProfileSource,
      syllabus: ['vasantpur-board'],
      board: ['vasantpurstateboard'],
      medium: ['english'],
      grade: ['class6'],
      gradeValue: { class6: 'Class 6' },
    })
    .forEach(() => 0);
  const place = { state: 'Vasantpur', stateId: 'vasantpur', district: 'Amrapur', districtId: 'vasantpur-amrapur' };
  const preferences = {
    quorvelselected_language_code: 'en',
    quorvelselected_language: 'English',
    quorvelselected_user_type: userType,
    quorvelis_onboarding_settings_completed: 'true',
    quorvelGUEST_USER_ID_BEFORE_LOGIN: uid,
    // Until the platform has been told of it, or the device's registration would take it for forgotten.
    device_location_new: JSON.stringify({ ...place, declaredOffline: true }),
  };
  for (const [key, value] of Object.entries(preferences)) {
    await sdk.sharedPreferences.putString(key, value).forEach(() => 0);
  }
}

/** Signs in as a fresh copy of a sample account, so that no other test sees what this one changes. Answers the user's id. */
export async function signIn(sdk: QuorvelSdk, platformUrl: string, like: string): Promise<string> {
  const reply = await fetch(`${platformUrl}/_test/accounts`, { method: 'POST', body: JSON.stringify({ like }) });
  if (!reply.ok) throw new Error(`There is no sample account ${like}.`);
  const { userId: uid, access_token, refresh_token } = await reply.json();
  const session = { access_token, refresh_token, userToken: uid };
  await sdk.authService.setSession({ provide: async () => session }).forEach(() => 0);
  const source = 'server' as ProfileSource;
  const profile = { uid, handle: uid, profileType: 'teacher' as ProfileType, source, serverProfile: { id: uid } };
  await sdk.profileService.createProfile(profile, source).forEach(() => 0);
  await sdk.profileService.setActiveSessionForProfile(uid).forEach(() => 0);
  return uid;
}

/** Puts a lesson on the phone, or a book with all its lessons. */
export async function download({ contentService, downloadService }: QuorvelSdk, id: string): Promise<void> {
  const lessonsOf = ({ children = [] }: ContentHierarchyNode): string[] =>
    children.flatMap((child) => (child.mimeType.endsWith('content-collection') ? lessonsOf(child) : child.identifier));
  let lessons: string[] = [];
  await contentService
    .getContentHeirarchy({ contentId: id })
    .forEach((tree) => (lessons = lessonsOf(tree)))
    // A lesson has no tree.
    .catch(() => undefined);

  const destinationFolder = 'file:///device/internal/files/';
  const contentImportArray = [id, ...lessons].map((contentId) => ({
    contentId,
    isChildContent: contentId !== id,
    destinationFolder,
  }));
  await contentService.importContent({ contentImportArray, contentStatusArray: ['Live'] }).forEach((orders) => {
    if (!orders.length) throw new Error(`There is no sample content ${id}.`);
  });
  await new Promise<void>((resolve) => {
    const watching = downloadService.getActiveDownloadRequests().subscribe(({ length }) => {
      if (length) return;
      watching.unsubscribe();
      resolve();
    });
  });
}
