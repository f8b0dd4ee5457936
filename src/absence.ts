/*
 * Shows a notice in place of the app, in one of the app's languages. `tellAbsence` answers at
 * once, while `showAbsence` still loads the texts and draws the notice.
 */
import type { TranslateService } from '@ngx-translate/core';
import type { Absence } from '@platform/lifecycle';
import { showNotice } from '@platform/lifecycle/notice';
import { languageAmong, speak } from '@platform/splash/start';
import { appLanguages } from '@src/app/constants';
import type { TextKey } from '@src/texts';
import { firstValueFrom } from 'rxjs';

const TEXTS: Record<Absence, [title: TextKey, text: TextKey]> = {
  'open elsewhere': ['APP_OPEN_ELSEWHERE', 'APP_OPEN_ELSEWHERE_TEXT'],
  'opened elsewhere': ['OPENED_ELSEWHERE', 'OPENED_ELSEWHERE_TEXT'],
  closed: ['APP_CLOSED', 'APP_CLOSED_TEXT'],
};

/** Covers a page that has no app to show, and answers how to uncover it. */
export function tellAbsence(translate: TranslateService, why: Absence): () => void {
  const notice = showAbsence(translate, why);
  // The notice may not be drawn yet when this is called, so the removal waits for it.
  return () => void notice.then((shown) => shown.remove());
}

async function showAbsence(translate: TranslateService, why: Absence): Promise<HTMLElement> {
  // The settings belong to the page that has the app.
  const language = languageAmong(appLanguages.map(({ code }) => code));
  // Has to end before `instant` below, which only looks up texts that are loaded. A failed load is
  // logged and the notice still comes.
  await firstValueFrom(translate.use(language)).catch((error) => console.error(error));
  speak(language);
  const text = (key: TextKey): string => translate.instant(key);
  const [title, details] = TEXTS[why].map(text);
  const openAgain = { label: text('OPEN_AGAIN'), run: () => location.reload() };
  // Only a closed app offers the button that reloads the page; in the other two cases the notice
  // has none.
  return showNotice(title!, details!, why === 'closed' ? openAgain : undefined);
}
