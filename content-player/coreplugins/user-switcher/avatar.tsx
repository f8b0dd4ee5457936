/*
 * Shows a user's picture, or an anonymous one in its place.
 */
import type { PlayerUser } from '@platform/player/types';
import { Picture } from '../picture';

export const Avatar = ({ user }: { user: PlayerUser }) => (
  <Picture src={user.profileImage} fallback="avatar_anonymous.png" />
);
