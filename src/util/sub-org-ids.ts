import { webStorage } from '@platform/preferences';

/** The organisations whose content the signed-in user may see; null until the partner has named them. */
export async function subOrgIds(): Promise<string[] | null> {
  return JSON.parse((await webStorage.getItem('subOrgIds')) || 'null');
}
