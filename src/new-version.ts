import { type Injector } from '@angular/core';
import { appName } from '@platform/app-version';
import { showNotice } from '@platform/lifecycle/notice';
import { restart } from '@platform/sw/register';
import { TextService } from '@src/services/text.service';

/** Covers a page that can't go on, since the server has only a newer version of the app. */
export async function offerNewVersion(injector: Injector): Promise<void> {
  const texts = injector.get(TextService);
  const title = texts.translateMessage('UPDATE_APP_TITLE', { app_name: await appName() });
  showNotice(title, '', { label: texts.translateMessage('UPDATE'), run: () => void restart() });
}
