export interface UpgradeActionButton {
  action: 'yes' | 'no';
  /** Translation key. */
  label: string;
  /** Store address of a "yes": the app's id follows its first "=". */
  link?: string;
}

/** What the upgrade popover shows. */
export interface UpgradeInfo {
  type: 'force' | 'forced' | 'optional';
  /** Translation key that takes the parameter `app_name`. */
  title: string;
  /** Translation key. */
  desc?: string;
  actionButtons: UpgradeActionButton[];
  minVersionCode?: number;
  maxVersionCode?: number;
  currentAppVersionCode?: number;
  /** The version that a link into the app needs. */
  requiredVersionCode?: number;
  isFromDeeplink?: boolean;
  isOnboardingCompleted?: boolean;
}

/** The app can't be used without it. */
export const isMandatory = ({ type }: Pick<UpgradeInfo, 'type'>): boolean => type === 'force' || type === 'forced';
