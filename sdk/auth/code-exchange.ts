import { firstValueFrom } from 'rxjs';
import { HttpRequestType, HttpSerializer, NetworkError, Request, type ApiService } from '../api/types';
import { JWTUtil } from '../api/jwt-util';
import type { SdkConfig } from '../config';
import { exchangeForm, type CodeRequest } from './code-request';
import { toSession, type Tokens } from './token-reply';
import { SignInError, type OAuthSession } from './types';

/** Fetches the tokens for the code with which a sign-in has come back. */
export async function exchangeCode(
  { apiService, sdkConfig }: { apiService: ApiService; sdkConfig: SdkConfig },
  asked: CodeRequest,
  { code, state = asked.state }: Record<string, string>,
): Promise<OAuthSession> {
  // A code that the app hasn't asked for could sign the user in as somebody else.
  if (state !== asked.state) throw new SignInError('ERROR_WHILE_LOGIN');
  const request = new Request.Builder()
    .withType(HttpRequestType.POST)
    .withPath(`${sdkConfig.apiConfig.user_authentication.authUrl}/token`)
    .withSerializer(HttpSerializer.URLENCODED)
    .withBody(exchangeForm(asked, code))
    .build();
  const session = await requestSession(apiService, request);
  // So could tokens that were made for another sign-in.
  const { nonce = asked.state } = session.id_token ? JWTUtil.getJWTPayload<{ nonce?: string }>(session.id_token) : {};
  if (nonce !== asked.state) throw new SignInError('ERROR_WHILE_LOGIN');
  return session;
}

export async function requestSession(apiService: ApiService, request: Request): Promise<OAuthSession> {
  const ask = () => firstValueFrom(apiService.fetch<Tokens>(request));
  const { body } = await ask()
    // The line may have failed for a moment. If it hasn't, the second failure says who keeps the reply back.
    .catch((error) => (error instanceof NetworkError ? ask() : Promise.reject(error)))
    .catch((error) => {
      // Anything else may be an answer with tokens, which no log may show.
      throw new SignInError('Server Error', { cause: error instanceof Error ? error : undefined });
    });
  return toSession(body ?? {});
}
