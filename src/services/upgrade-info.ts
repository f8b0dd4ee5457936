import type { TextKey } from '@src/texts';

export interface UpgradeActionButton {
  action: 'yes' | 'no';
  label: TextKey;
  /** Store address of a "yes": the app's id follows its first "=". */
  link?: string;
}

/** What the upgrade popover shows. */
export interface UpgradeInfo {
  type: 'force' | 'forced' | 'optional';
  /** Takes the parameter `app_name`. Where the server sends finished texts for these keys, they are shown as they are. */
  title: TextKey;
  desc?: TextKey;
  actionButtons: UpgradeActionButton[];
  minVersionCode?: number;
  maxVersionCode?: number;
  currentAppVersionCode?: number | string;
  /** The version that a link into the app needs, as it names it. */
  requiredVersionCode?: number | string;
  isFromDeeplink?: boolean;
  isOnboardingCompleted?: boolean;
}

/** The app can't be used without it. */
export const isMandatory = ({ type }: Pick<UpgradeInfo, 'type'>): boolean => type === 'force' || type === 'forced';
