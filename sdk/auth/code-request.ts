import { sha256 } from '@noble/hashes/sha2.js';
import { utf8ToBytes } from '@noble/hashes/utils.js';
import { toBase64Url } from '../api/jwt-util';
import { generateUniqueId } from '../util/unique-id';
import type { Values } from './return-rules';

/** The client that every sign-in server of the platform knows. */
export const CLIENT_ID = 'android';

/** What ties the code of a sign-in to the app that asked for it. A server that doesn't know of it passes over it. */
export interface CodeRequest {
  redirectUri: string;
  /** Comes back with the code. */
  state: string;
  /** Shown only to the server, when the code is exchanged: nobody else can use the code. */
  verifier: string;
}

export const newCodeRequest = (redirectUri: string): CodeRequest => ({
  redirectUri,
  state: generateUniqueId(),
  verifier: generateUniqueId() + generateUniqueId(),
});

/** The parameters of the first page. Some servers want a `nonce`, which comes back in the id token. */
export const codeParams = ({ state, verifier }: CodeRequest): Values => ({
  state,
  nonce: state,
  code_challenge: toBase64Url(sha256(utf8ToBytes(verifier))),
  code_challenge_method: 'S256',
});

/** The form with which the code is exchanged for tokens. */
export const exchangeForm = ({ redirectUri, verifier }: CodeRequest, code: string): Values => ({
  redirect_uri: redirectUri,
  code,
  grant_type: 'authorization_code',
  client_id: CLIENT_ID,
  code_verifier: verifier,
});
