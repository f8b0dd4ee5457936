import { inject, Injectable, signal } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { type AppLanguage, appLanguages, PreferenceKey } from '@src/app/constants';
import { SHARED_PREFERENCES } from '@src/config/sdk-tokens';
import type { TextKey } from '@src/texts';

/** Texts in the user's language, and which one that is. */
@Injectable({ providedIn: 'root' })
export class TextService {
  private readonly preferences = inject(SHARED_PREFERENCES);
  private readonly translate = inject(TranslateService);

  /** The code of the language that the user has tapped last, though she may not have confirmed it. */
  readonly tappedLanguage = signal('');

  /** `fields` are the parameters by name, or the one value for a text with the placeholder "%s". */
  translateMessage(messageConst: TextKey, fields?: object | string | number | null): string {
    const text = this.translate.instant(messageConst, typeof fields === 'object' ? (fields ?? {}) : { '%s': fields });
    // Rather nothing than a bare key while the texts are on their way.
    return text === messageConst && this.translate.isLoading() ? '' : text;
  }

  /** The text of the current language out of a JSON text of texts by language code. */
  getTranslatedValue(translations: string, defaultValue: string): string {
    try {
      return JSON.parse(translations)[this.translate.getCurrentLang() ?? ''] ?? defaultValue;
    } catch {
      return defaultValue;
    }
  }

  /**
   * For who is led past the question for the language: what they have tapped there already, else the `suggested` code's
   * language, else English.
   */
  languageWithoutAnswer(suggested?: string | null): AppLanguage {
    const codes = [this.tappedLanguage(), suggested, 'en'];
    return codes.flatMap((code) => appLanguages.filter((language) => language.code === code))[0]!;
  }

  /** Takes a language by its English name, or by its code. */
  changeAppLanguage(name: string, code = appLanguages.find((language) => language.name === name)?.code): void {
    if (!code) return;
    void this.translate.use(code);
    this.preferences.putString(PreferenceKey.SELECTED_LANGUAGE_CODE, code).subscribe();
    this.preferences.putString(PreferenceKey.SELECTED_LANGUAGE, name).subscribe();
  }
}
