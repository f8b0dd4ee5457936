import { DestroyRef, ElementRef, inject } from '@angular/core';
import { LoadingController } from '@ionic/angular/loading-controller';
import { backButton } from '@platform/back-button';
import { AppHeaderService } from '@src/services/app-header.service';

/** Above the app's own handler, which asks whether to leave. */
const PAGE_PRIORITY = 10;

/**
 * Answers the header's arrow (`isNavBack` is true) and the phone's back button for as long as the page is in front. Call
 * it while the page is created.
 */
export function onBack(handler: (isNavBack: boolean) => void): void {
  const page = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  const header = inject(AppHeaderService);
  const loaders = inject(LoadingController);
  // Under a loader something is being saved or opened: leaving would only lead to a second page on top of the next one.
  const handlePhone = async () => {
    if (!(await loaders.getTop())) handler(false);
  };
  let stop = () => {};
  page.addEventListener('ionViewWillEnter', () => {
    stop();
    const events = header.headerEventEmitted$.subscribe(({ name }) => name === 'back' && handler(true));
    const release = backButton.subscribeWithPriority(PAGE_PRIORITY, () => void handlePhone());
    stop = () => {
      events.unsubscribe();
      release();
    };
  });
  page.addEventListener('ionViewWillLeave', () => stop());
  inject(DestroyRef).onDestroy(() => stop());
}
