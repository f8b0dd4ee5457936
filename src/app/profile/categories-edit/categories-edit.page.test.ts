/*
 * Follows a signed-in user from the profile tab through the form for the school details to the
 * request that reaches the platform. `openProfile` starts each test that needs stored categories,
 * and `sent` gives the framework part of the update requests made so far. The tests cover a choice
 * made in another language, a missing class, a failing update and a framework without boards.
 */
import { PreferenceKey, RouterLinks } from '@src/app/constants';
import { button, choose, control, openScreen, see, seeNo, select, server } from '@src/testing';
import { activeProfile } from '@src/util/active-profile';
import { expect, test } from 'vitest';

const ROUTE = 'profile/categories-edit';
const UPDATE = '/api/user/v1/update';
const user = 'suresh.pillai';
const sent = () => server.requests(UPDATE).map(({ body }) => body.request.framework);

/** Waits until the profile tab has brought the user's categories to the phone, which a real sign-in does at once. */
async function openProfile(preferences = {}) {
  const app = await openScreen(RouterLinks.PROFILE_TAB, { user, preferences });
  // The form starts from the active profile, so opening it before this class has arrived would
  // show older values.
  await expect.poll(() => activeProfile(app.sdk.profileService)).toMatchObject({ grade: ['class6'] });
  return app;
}

test('what is chosen in Hindi is saved under the names that the platform knows, and on the device', async () => {
  const app = await openProfile({ [PreferenceKey.SELECTED_LANGUAGE_CODE]: 'hi' });
  await control('region', 'स्कूल की जानकारी').getByRole('button').click();
  await see(select('कक्षा.*कक्षा 6'));
  await app.expectAccessible();
  await choose('बोर्ड', 'प्रारंभिक बाल्यावस्था कार्यक्रम');
  await choose('माध्यम', 'उर्दू');
  await choose('कक्षा', 'नर्सरी');
  await button(/सेव/).click();
  await app.expectRoute(RouterLinks.PROFILE_TAB);
  await see('कक्षाएँ: नर्सरी');
  // The choice was made in Hindi, but the request must carry the names from the framework, not the
  // translated ones.
  expect(sent()).toEqual([
    { id: ['early-years'], board: ['Council for Pre-primary Education'], medium: ['Urdu'], gradeLevel: ['Nursery'] },
  ]);
  // The device keeps codes where the platform gets names: 'urdu' here, 'Urdu' above.
  await expect
    .poll(() => activeProfile(app.sdk.profileService))
    .toMatchObject({ syllabus: ['early-years'], medium: ['urdu'], grade: ['nursery'] });
});

test('asks for what is missing, and stays when the platform fails', async () => {
  const app = await openProfile();
  await control('region', 'School details').getByRole('button').click();
  await see(select('Class.*Class 6'));
  // A new medium clears the class, so the stored 'Class 6' is gone and the form is incomplete.
  await choose('Medium', 'Hindi');
  await button('Save').click();
  await app.expectToast('Please fill in: Class');
  expect(sent()).toEqual([]);
  server.fail(UPDATE);
  // Only the class has to be added, as the rejected attempt left the medium in place.
  await choose('Class', 'Class 8');
  await button('Save').click();
  await app.expectToast('Your details could not be saved. Please try again.');
  await app.expectRoute(ROUTE);
});

test('a framework without boards begins with the medium', async () => {
  const term = (name: string) => ({ identifier: name, code: name.toLowerCase(), name });
  const categories = [
    { code: 'medium', terms: [term('Tamil')] },
    { code: 'gradeLevel', terms: [term('Adults')] },
    { code: 'subject', terms: [term('Reading')] },
  ];
  server.answer('/api/channel/v1/read', {
    result: { channel: { identifier: 'evening', defaultFramework: 'evening' } },
  });
  server.answer('/api/framework/v1/read/evening', { result: { framework: { ...term('evening'), categories } } });
  const app = await openScreen(RouterLinks.PROFILE_TAB, { user: 'anita.rao' });
  await control('region', 'School details').getByRole('button').click();
  await choose('Medium', 'Tamil');
  // Checked after a medium was chosen: the form has loaded by then, so a missing board is not just
  // a late one.
  await seeNo(select('Board'));
  await choose('Class', 'Adults');
  await button('Save').click();
  await app.expectToast('Your details have been saved');
  // Board and subject were left empty and must not appear in the request at all, not even as empty
  // lists.
  expect(sent()).toEqual([{ id: ['evening'], medium: ['Tamil'], gradeLevel: ['Adults'] }]);
});
