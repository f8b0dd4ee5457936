import { openPreferences } from '../preferences';

const preferences = openPreferences('campaign');

/**
 * The query text of the link that brought the user to the app, until it is cleared. A link that names a page of its own is
 * a deep link, whose opening is told elsewhere.
 */
export async function readCampaign(): Promise<{ val: string } | undefined> {
  const current = launchCampaign();
  // After a reload the address may still be there.
  if (current && current !== (await preferences.getString('last', ''))) {
    await preferences.putString('waiting', current);
    await preferences.putString('last', current);
  }
  const val = await preferences.getString('waiting', '');
  return val ? { val } : undefined;
}

export const clearCampaign = (): Promise<void> => preferences.putString('waiting', '');

/** The page's first address is asked for, as the app's own navigation has changed the present one. */
function launchCampaign(): string {
  const [{ name }] = performance.getEntriesByType('navigation');
  const { pathname, search, searchParams } = new URL(name);
  if (pathname !== '/') return '';
  // A store hands on the whole query of a campaign in this one parameter.
  return searchParams.get('referrer') ?? (/[?&]utm_/.test(search) ? search.slice(1) : '');
}
