import { inject, Injectable } from '@angular/core';
import { AppGlobalService } from './app-global.service';
import { TextService } from './text.service';

/** Searches answer the names of boards, mediums, classes and subjects in English: this one knows them in the user's language. */
@Injectable({ providedIn: 'root' })
export class TermNamesService {
  private readonly appGlobal = inject(AppGlobalService);
  private readonly texts = inject(TextService);

  /** A name that the user's framework doesn't have stays as it is. */
  translate(category: string, name: string): string {
    const { translations = '' } = this.appGlobal.findTermInFramework(category, name) ?? {};
    return this.texts.getTranslatedValue(translations, name);
  }
}
