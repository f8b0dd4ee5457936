import { type ActivatedRouteSnapshot, RedirectCommand, type UrlTree } from '@angular/router';

/**
 * Tells the first entry to a screen of the first start from the later ones of the same run. Only that one may be skipped:
 * who goes back through the steps wants to see them.
 */
export class FirstEntry {
  private hasPassed = false;

  get isOver(): boolean {
    return this.hasPassed;
  }

  /** True once. An entry with the query parameter `onReload` goes back, too, even when it is the first. */
  begins(route?: ActivatedRouteSnapshot): boolean {
    const isFirst = !this.hasPassed && route?.queryParams['onReload'] !== 'true';
    this.hasPassed = true;
    return isFirst;
  }
}

/** Another screen takes the place of the one that was asked for, as if that had never been opened. */
export function openInstead(address: UrlTree, state?: object): RedirectCommand {
  return new RedirectCommand(address, { replaceUrl: true, state });
}
