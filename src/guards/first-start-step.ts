import { inject } from '@angular/core';
import { type ActivatedRouteSnapshot, RedirectCommand, type UrlTree } from '@angular/router';
import { NavigationService } from '@src/services/navigation.service';

/**
 * Tells the first entry to a screen of the first start from the later ones of the same run. Only that one may be skipped:
 * who goes back through the steps wants to see them.
 */
export class FirstEntry {
  private readonly navigation = inject(NavigationService);
  private hasPassed = false;

  get isOver(): boolean {
    return this.hasPassed;
  }

  /** True once. After a reload, and with the query parameter `onReload`, even the first entry may be one that goes back. */
  begins(route?: ActivatedRouteSnapshot): boolean {
    const goesBack = route?.queryParams['onReload'] === 'true' || this.navigation.isGoingBack;
    const isFirst = !this.hasPassed && !goesBack;
    this.hasPassed = true;
    return isFirst;
  }
}

/** Another screen takes the place of the one that was asked for, as if that had never been opened. */
export function openInstead(address: UrlTree, state?: object): RedirectCommand {
  return new RedirectCommand(address, { replaceUrl: true, state });
}
