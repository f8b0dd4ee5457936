import type { Profile } from '@sdk';

export interface GuestEditNavState {
  /** Makes a user instead of editing one. */
  isNewUser?: boolean;
  /** The edited profile is the active one. */
  isCurrentUser?: boolean;
  /** A new user is offered the choices of this one. */
  lastCreatedProfile?: Profile;
  /** The profile to edit. */
  profile?: Profile;
}
