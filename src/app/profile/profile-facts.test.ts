/*
 * Checks the pure functions that pick facts from a user's record: the role names to list, and the
 * organisation to show when there are none, one or several.
 */
import { expect, test } from 'vitest';
import { formatRoles, shownOrganisation } from './profile-facts';

const member = (organisationId: string, orgjoindate = '', roles: string[] = []) => ({
  organisationId,
  orgjoindate,
  roles,
});

test('the roles are the known ones of the first organisation, without "public"', () => {
  // The ids are the names in capitals. GONE has no entry in the list and drops out, "PubLic" goes
  // whatever its case, and Admin belongs to the second organisation.
  const roleList = ['PubLic', 'Mentor', 'Admin'].map((name) => ({ id: name.toUpperCase(), name }));
  const organisations = [member('a', '', ['PUBLIC', 'GONE', 'MENTOR']), member('b', '', ['ADMIN'])];
  expect(formatRoles({ roleList, organisations })).toEqual(['Mentor']);
  expect(formatRoles({ organisations })).toEqual([]);
});

// The root joined earliest, in 2001, so "a" wins only if the root is dropped before the dates are
// compared.
test.each([
  ['none of none', [], undefined],
  ['the only one, also when it is the root', [member('root')], 'root'],
  ['the first joined below the root', [member('root', '2001'), member('b', '2020'), member('a', '2010')], 'a'],
  ['none when all are the root', [member('root'), member('root')], undefined],
])('the organisation shown is %s', (_, organisations, shown) => {
  expect(shownOrganisation({ rootOrgId: 'root', organisations })?.organisationId).toBe(shown);
});
