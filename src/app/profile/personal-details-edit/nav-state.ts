/*
 * Carries the profile to be edited to the edit screen.
 */
import type { ServerProfile } from '@sdk';

export interface PersonalDetailsEditNavState {
  profile: ServerProfile;
}
