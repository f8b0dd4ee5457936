/*
 * Options that another screen may pass when it opens the profile settings; all may be absent.
 */
import type { ProfileType } from '@sdk';

export interface ProfileSettingsNavState {
  hideBackButton?: boolean;
  stopScanner?: boolean;
  forwardMigration?: boolean;
  selectedUserType?: ProfileType;
  /** Opens with the selects. */
  showFrameworkCategoriesMenu?: boolean;
}
