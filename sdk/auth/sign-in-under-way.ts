import { offeredReturn } from '@platform/browser/offered-return';
import { EncryptedPreference } from '../api/encrypted-preference';
import { AuthKeys } from '../preference-keys';
import { QuorvelSdk } from '../quorvel-sdk';
import { parseRecord } from '../util/parse-record';
import { exchangeCode } from './code-exchange';
import type { CodeRequest } from './code-request';
import { refusal } from './sign-in-faults';
import type { OAuthSession } from './types';

/** Codes don't live longer. */
const LIFE = 10 * 60_000;

type Services = Pick<QuorvelSdk, 'apiService' | 'sdkConfig' | 'sharedPreferences'>;

type Key = (typeof AuthKeys)['KEY_SIGN_IN_UNDER_WAY' | 'KEY_MERGE_UNDER_WAY'];

/** A sign-in that was begun by an earlier page, and what that one has noted for its end. */
export interface TakenUp {
  session: OAuthSession;
  note?: string;
}

/** Outlives the page that has opened the login window: a phone with little memory drops it, or the user reloads it. */
export class SignInUnderWay {
  private readonly stored: EncryptedPreference;

  constructor(
    key: Key,
    private readonly sdk: Services = QuorvelSdk.instance,
  ) {
    this.stored = new EncryptedPreference(sdk.sharedPreferences, key);
  }

  /** `note` says what is to be done with the session, where that isn't all. */
  remember(asked: CodeRequest, note?: string): Promise<void> {
    return this.write(JSON.stringify({ ...asked, note, until: Date.now() + LIFE }));
  }

  forget(): Promise<void> {
    return this.write('');
  }

  /** Ends the sign-in that an earlier page has begun. Answers nothing when there is none, or when its window doesn't come back. */
  async takeUp(): Promise<TakenUp | undefined> {
    const asked = await this.read();
    if (!asked) return undefined;
    const signal = AbortSignal.timeout(Math.max(asked.until - Date.now(), 0));
    const query = await Promise.race([
      offeredReturn(({ url }) => new URL(url).searchParams.get('state') === asked.state, signal),
      new Promise<undefined>((resolve) => signal.addEventListener('abort', () => resolve(undefined))),
    ]);
    // Meanwhile the user may have begun anew.
    if ((await this.read())?.state !== asked.state) return undefined;
    await this.forget();
    if (query === undefined) return undefined;
    const returned = Object.fromEntries(new URLSearchParams(query));
    if (returned['error']) throw refusal(returned['error']);
    return { session: await exchangeCode(this.sdk, asked, returned), note: asked.note };
  }

  /** No reason to fail: for as long as its page lives, a sign-in needs no memory. */
  private async write(text: string): Promise<void> {
    await this.stored.write(text).catch((error) => console.warn('The sign-in under way was not noted', error));
  }

  private async read(): Promise<(CodeRequest & { until: number; note?: string }) | undefined> {
    return parseRecord(await this.stored.read());
  }
}
