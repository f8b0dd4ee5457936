import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { appName } from '@platform/app-version';
import type { FaqDetails } from '@sdk';
import { FAQ_SERVICE, SYSTEM_SETTINGS_SERVICE } from '@src/config/sdk-tokens';
import {
  catchError,
  concatMap,
  EMPTY,
  firstValueFrom,
  merge,
  type Observable,
  share,
  switchMap,
  takeUntil,
  throwIfEmpty,
  timer,
} from 'rxjs';

/** The app ships this one. */
const ENGLISH = 'en';
/** What comes sooner needs no stand-in: it would only flicker. */
const SHORT = 300;

/** Finds the document of the help that suits the user. */
@Injectable({ providedIn: 'root' })
export class FaqDocuments {
  private readonly faqs = inject(FAQ_SERVICE);
  private readonly settings = inject(SYSTEM_SETTINGS_SERVICE);
  private readonly translate = inject(TranslateService);

  /**
   * In the user's language, with the app's name filled in. English stands in until that has come, and for good when there is
   * no other. What the phone has comes first, and a newer document of the server after it.
   */
  read(): Observable<FaqDetails> {
    const setting = firstValueFrom(this.settings.getSystemSettings({ id: 'faqURL' }));
    const faqUrl = setting.then(
      ({ value }) => value,
      () => '',
    );
    const readIn = (language: string) => this.readIn(language, faqUrl).pipe(catchError(() => EMPTY));
    const own = readIn(this.translate.getCurrentLang() ?? ENGLISH).pipe(share());
    const standIn = timer(SHORT).pipe(
      switchMap(() => readIn(ENGLISH)),
      takeUntil(own),
    );
    return merge(own, standIn).pipe(throwIfEmpty());
  }

  /** Also fails when the server's answer is no such document. */
  private readIn(language: string, faqUrl: Promise<string>): Observable<FaqDetails> {
    return this.faqs.getFaqDetails({ language, faqUrl }).pipe(
      concatMap(async ({ constants, faqs }) => {
        const name = await appName();
        const named = (text: unknown = '') => String(text).replaceAll('{{APP_NAME}}', () => name);
        return {
          constants: Object.fromEntries(Object.entries(constants).map(([key, text]) => [key, named(text)])),
          faqs: faqs.map(({ topic, description }) => ({ topic: named(topic), description: named(description) })),
        };
      }),
    );
  }
}
