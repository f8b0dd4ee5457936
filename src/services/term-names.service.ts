import { inject, Injectable, signal } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { logFailure } from '@sdk/util/log-failure';
import { FRAMEWORK_SERVICE } from '@src/config/sdk-tokens';
import { readCategories } from '@src/util/framework-categories';
import { firstValueFrom } from 'rxjs';
import { AppGlobalService } from './app-global.service';
import { TextService } from './text.service';

interface Named {
  category: string;
  name: string;
  translations?: string;
}

/** Searches answer the names of boards, mediums, classes and subjects in English: this one knows them in the user's language. */
@Injectable({ providedIn: 'root' })
export class TermNamesService {
  private readonly appGlobal = inject(AppGlobalService);
  private readonly frameworks = inject(FRAMEWORK_SERVICE);
  private readonly texts = inject(TextService);
  private readonly language = inject(TranslateService);

  /** What the user's own framework may not have. */
  private readonly others = signal<readonly Named[]>([]);

  /** Call it before names are shown that the user hasn't chosen from. Never rejects. */
  async readOthers(): Promise<void> {
    if (this.others().length || this.language.getCurrentLang() === 'en') return;
    try {
      const channel = await firstValueFrom(this.frameworks.getDefaultChannelDetails());
      // A framework mostly has the name of its board. To read each of them would be a lot for a small data plan.
      const boards = (channel.frameworks ?? []).map((framework) => ({ ...framework, category: 'board' }));
      const categories = await readCategories(this.frameworks, channel.defaultFramework);
      const terms = categories.flatMap(({ code: category, terms = [] }) =>
        terms.map((term) => ({ ...term, category })),
      );
      this.others.set([...boards, ...terms]);
    } catch (error) {
      logFailure('The names of other boards were not read', error, 'warn');
    }
  }

  /** A name that no framework here has stays as it is. */
  translate(category: string, name: string): string {
    const isWanted = (term: Named) => term.category === category && term.name.toLowerCase() === name.toLowerCase();
    const term = this.appGlobal.findTermInFramework(category, name) ?? this.others().find(isWanted);
    return this.texts.getTranslatedValue(term?.translations ?? '', name);
  }
}
