import { Directive, inject } from '@angular/core';
import { ToastService } from '@src/services/toast.service';
import { openLink } from '@src/util/open-address';

/** For markup from a server: its links open outside the app instead of in its place, and only the harmless ones. */
@Directive({ selector: '[appOutsideLinks]', host: { '(click)': 'open($event)' } })
export class OutsideLinksDirective {
  private readonly toasts = inject(ToastService);

  protected open(event: Event): void {
    const link = (event.target as Element).closest<HTMLAnchorElement>('a[href], area[href]');
    if (!link) return;
    event.preventDefault();
    try {
      openLink(link.href);
    } catch (error) {
      console.error('A link was not opened', error);
      this.toasts.showToast('SOMETHING_WENT_WRONG');
    }
  }
}
