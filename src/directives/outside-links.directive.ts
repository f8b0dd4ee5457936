import { Directive, inject } from '@angular/core';
import { CommonUtilService } from '@src/services/common-util.service';

/** For markup from a server: its links open outside the app instead of in its place, and only the harmless ones. */
@Directive({ selector: '[appOutsideLinks]', host: { '(click)': 'open($event)' } })
export class OutsideLinksDirective {
  private readonly commonUtil = inject(CommonUtilService);

  protected open(event: Event): void {
    const link = (event.target as Element).closest<HTMLAnchorElement>('a[href], area[href]');
    if (!link) return;
    event.preventDefault();
    try {
      this.commonUtil.openLink(link.href);
    } catch (error) {
      console.error('A link was not opened', error);
      this.commonUtil.showToast('SOMETHING_WENT_WRONG');
    }
  }
}
