export interface UserTypeSelectionNavState {
  /** The language screen was skipped: this is the first screen of the start. */
  forwardMigration?: boolean;
}
