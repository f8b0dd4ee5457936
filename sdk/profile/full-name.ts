import type { ServerProfile } from './types';

/** A user's first and last name as one text. */
export function fullName({ firstName, lastName }: Pick<ServerProfile, 'firstName' | 'lastName'> = {}): string {
  return `${firstName ?? ''} ${lastName ?? ''}`.trim();
}
