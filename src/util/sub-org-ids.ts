import { webStorage } from '@platform/preferences';
import { parseList } from '@sdk/util/parse-record';

/** The organisations whose content the signed-in user may see; null until the partner has named them. */
export async function subOrgIds(): Promise<string[] | null> {
  return parseList<string>(await webStorage.getItem('subOrgIds')) ?? null;
}
