import { inject } from '@angular/core';
import { backButton, BackPriority } from '@platform/back-button';
import { AppHeaderService } from '@src/services/app-header.service';
import { whileShown } from './while-shown';

/**
 * Answers the header's arrow (`isNavBack` is true) and the phone's back button for as long as the page is in front. Call
 * it while the page is created.
 */
export function onBack(handler: (isNavBack: boolean) => unknown): void {
  const header = inject(AppHeaderService);
  whileShown((visit) => {
    visit.add(header.claimArrow());
    visit.onHeader(({ name }) => name === 'back' && handler(true));
    visit.add(backButton.subscribeWithPriority(BackPriority.SCREEN, () => handler(false)));
  });
}
