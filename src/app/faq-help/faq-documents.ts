import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { appName } from '@platform/app-version';
import type { FaqDetails } from '@sdk';
import { FAQ_SERVICE, SYSTEM_SETTINGS_SERVICE } from '@src/config/sdk-tokens';
import { NetworkService } from '@src/services/network.service';
import { firstValueFrom } from 'rxjs';

/** The app ships this one. */
const ENGLISH = 'en';

/** Finds the document of the help that suits the user. */
@Injectable({ providedIn: 'root' })
export class FaqDocuments {
  private readonly faqs = inject(FAQ_SERVICE);
  private readonly settings = inject(SYSTEM_SETTINGS_SERVICE);
  private readonly network = inject(NetworkService);
  private readonly translate = inject(TranslateService);

  /** In the user's language, with the app's name filled in; in English when offline, or when there is no other. */
  async read(): Promise<FaqDetails> {
    const setting = await firstValueFrom(this.settings.getSystemSettings({ id: 'faqURL' })).catch(() => undefined);
    const faqUrl = setting?.value ?? '';
    const language = this.translate.getCurrentLang();
    if (!language || !this.network.networkInfo().isNetworkAvailable) return this.readIn(ENGLISH, faqUrl);
    return this.readIn(language, faqUrl).catch(() => this.readIn(ENGLISH, faqUrl));
  }

  /** Also rejects when the server's answer is no such document. */
  private async readIn(language: string, faqUrl: string): Promise<FaqDetails> {
    const { constants, faqs } = await firstValueFrom(this.faqs.getFaqDetails({ language, faqUrl }));
    const name = await appName();
    const named = (text: unknown = '') => String(text).replaceAll('{{APP_NAME}}', () => name);
    return {
      constants: Object.fromEntries(Object.entries(constants).map(([key, text]) => [key, named(text)])),
      faqs: faqs.map(({ topic, description }) => ({ topic: named(topic), description: named(description) })),
    };
  }
}
