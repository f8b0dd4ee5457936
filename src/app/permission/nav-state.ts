export interface PermissionNavState {
  /** Shows what is granted, and leads to the phone's settings. Without it, the screen is a step of the first start. */
  changePermissionAccess?: boolean;
  showProfileSettingPage?: boolean;
  showTabsPage?: boolean;
}
