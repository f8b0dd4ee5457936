import { decrypt, encrypt } from '@platform/secrets';
import { firstValueFrom } from 'rxjs';
import type { SharedPreferences } from '../preferences/types';

/** A preference that holds a credential. Plain values of older versions are read too. */
export class EncryptedPreference {
  constructor(
    private readonly sharedPreferences: SharedPreferences,
    private readonly key: string,
  ) {}

  /** "" when nothing is stored, or when the browser has lost the key: a new credential can be had, the old one can't. */
  async read(): Promise<string> {
    const stored = await firstValueFrom(this.sharedPreferences.getString(this.key));
    return stored ? decrypt(stored).catch(() => '') : '';
  }

  async write(text: string): Promise<void> {
    await firstValueFrom(this.sharedPreferences.putString(this.key, text && (await encrypt(text))));
  }
}
