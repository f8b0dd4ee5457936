import { SignInError } from './types';

const TRY_LATER = ['server_error', 'temporarily_unavailable'];

/** What a standard server says with `error=…` when it signs nobody in. */
export function refusal(error: string): SignInError {
  if (error === 'access_denied') return new SignInError('SIGN_IN_REFUSED');
  if (TRY_LATER.includes(error)) return new SignInError('SIGN_IN_TRY_LATER');
  return notSetUp(error);
}

/** Only who runs the login site can help: `detail` tells him what to look for. */
export const notSetUp = (detail: string) => new SignInError('SIGN_IN_NOT_SET_UP', { detail });

/** The login site answers, but without what a session is made of. */
export const incomplete = (missing: string[]) => new SignInError('SIGN_IN_INCOMPLETE', { detail: missing.join(', ') });
