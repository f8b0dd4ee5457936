import { isMandatory, type UpgradeInfo } from '@src/services/upgrade-info';

/** The server says for each language which versions of the app are too old, and what to tell their users. */
export interface UpgradeFormField {
  language: string;
  range?: { minVersionCode: number; maxVersionCode: number; type: UpgradeInfo['type'] }[];
  upgradeTypes?: UpgradeInfo[];
}

/** The upgrade to offer to a version of the app, if any: a mandatory one goes before the others. */
export function dueUpgrade(fields: UpgradeFormField[], language: string, versionCode: number): UpgradeInfo | undefined {
  const own = fields.filter((field) => field.language === language);
  const ranges = own.findLast(({ range }) => range)?.range ?? [];
  const upgrades = own.findLast(({ upgradeTypes }) => upgradeTypes)?.upgradeTypes ?? [];

  const matching = ranges.filter((range) => range.minVersionCode <= versionCode && versionCode <= range.maxVersionCode);
  const match = matching.find(isMandatory) ?? matching.at(-1);
  const upgrade = upgrades.find(({ type }) => type === match?.type);
  if (!match || !upgrade) return undefined;
  const { minVersionCode, maxVersionCode } = match;
  return { ...upgrade, minVersionCode, maxVersionCode, currentAppVersionCode: versionCode };
}
