import { DestroyRef, Directive, DOCUMENT, inject } from '@angular/core';
import type { ScrollDetail } from '@ionic/angular';
import { debounceTime, exhaustMap, finalize, startWith, Subject, switchMap, take, takeUntil, tap } from 'rxjs';

/** As far as the header reaches over the content. */
const HEADER_HEIGHT = 58;

/**
 * Gives a page more room while a finger scrolls it: `app-root` has the class "hide-header-footer" until the page has come
 * to rest. The content needs `scrollEvents`.
 */
@Directive({
  selector: '[hide-header-footer]',
  host: {
    '(ionScroll)': 'onContentScroll($any($event).detail)',
    '(touchstart)': 'touchStart.next()',
    '(touchend)': 'touchEnd.next()',
    '(touchcancel)': 'touchEnd.next()',
  },
})
export class HideHeaderFooterDirective {
  private readonly root = inject(DOCUMENT).querySelector('app-root');
  private readonly scroll = new Subject<void>();

  protected readonly touchStart = new Subject<void>();
  protected readonly touchEnd = new Subject<void>();

  constructor() {
    const rest = this.scroll.pipe(startWith(undefined), debounceTime(100));
    const scrolling = this.scroll.pipe(
      takeUntil(
        this.touchEnd.pipe(
          take(1),
          switchMap(() => rest),
        ),
      ),
      tap(() => this.root?.classList.add('hide-header-footer')),
      finalize(() => this.root?.classList.remove('hide-header-footer')),
    );
    const watch = this.touchStart.pipe(exhaustMap(() => scrolling)).subscribe();
    inject(DestroyRef).onDestroy(() => watch.unsubscribe());
  }

  protected onContentScroll({ scrollTop }: ScrollDetail): void {
    if (scrollTop > HEADER_HEIGHT) this.scroll.next();
  }
}
