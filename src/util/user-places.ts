/*
 * Picks places out of a list by their `type`. Of several with the same type the last one counts,
 * and a missing list is treated like an empty one.
 */
import type { Location } from '@sdk';

/** The organisation's places; "" for those that it doesn't name. */
export function getOrgLocation<Place extends { type: string }>({ locations }: { locations?: Place[] | null }) {
  const place = (type: string) => locations?.findLast((location) => location.type === type) ?? '';
  return { state: place('state'), district: place('district'), block: place('block') };
}

export function getUserLocation(profile?: {
  userLocations?: Location[];
}): Record<'state' | 'district', Partial<Location>> {
  // The empty object lets callers read `name` without checking for undefined.
  const place = (type: string) => profile?.userLocations?.findLast((location) => location.type === type) ?? {};
  return { state: place('state'), district: place('district') };
}

export function isUserLocationAvalable(profile?: { userLocations?: Location[] }): boolean {
  const { state, district } = getUserLocation(profile);
  // An empty name counts as missing.
  return !!(state.name && district.name);
}
