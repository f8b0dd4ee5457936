/** What stands at the bottom edge with buttons in it: tabs, a page's foot, a download's bar, a sheet, a select's list. */
const BARS = 'ion-tab-bar, ion-footer, .qv-popover-download .popover-content, .popover-viewport, .alert-wrapper';
/** A sheet ends above the edge by the phone's safe area. */
const GAP = 40;
const CHECK_INTERVAL = 100;

/** Keeps a toast above the buttons at the bottom of the screen, also when they come or go while it is shown. */
export function liftToasts(document: Document): void {
  const follow = (toast: HTMLElement) => {
    if (!toast.isConnected) return;
    toast.style.setProperty('--bars-below', `${heightOfBars(document)}px`);
    setTimeout(() => follow(toast), CHECK_INTERVAL);
  };
  document.addEventListener('ionToastWillPresent', ({ target }) => follow(target as HTMLElement));
}

/** Of those that stand on the bottom edge or on each other; a menu or a dialog further up doesn't count. */
function heightOfBars(document: Document): number {
  const { bottom } = document.body.getBoundingClientRect();
  const boxes = [...document.querySelectorAll(BARS)].map((bar) => bar.getBoundingClientRect());
  let top = bottom;
  for (const box of boxes.sort((a, b) => b.bottom - a.bottom)) {
    if (box.height && box.bottom >= top - GAP) top = Math.min(top, box.top);
  }
  return bottom - top;
}
