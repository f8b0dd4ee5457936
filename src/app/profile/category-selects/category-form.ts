import { inject } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { FRAMEWORK_SERVICE, FRAMEWORK_UTIL_SERVICE } from '@src/config/sdk-tokens';
import type { TextKey } from '@src/texts';
import { FrameworkCascade } from '@src/util/framework-cascade';

/** A cascade in the app's language. Call it while the page is created. */
export function frameworkCascade(): FrameworkCascade {
  const translate = inject(TranslateService);
  const language = () => translate.getCurrentLang() ?? 'en';
  return new FrameworkCascade(inject(FRAMEWORK_SERVICE), inject(FRAMEWORK_UTIL_SERVICE), language);
}

/** The label of the first select that has to be filled in and isn't. */
export function missingCategory({ chosen }: FrameworkCascade, needsBoard = true): TextKey | undefined {
  if (needsBoard && !chosen.board().length) return 'BOARD';
  if (!chosen.medium().length) return 'MEDIUM';
  return chosen.grade().length ? undefined : 'CLASS';
}
