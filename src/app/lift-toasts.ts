/** What stands at the bottom edge with buttons in it: tabs, a page's foot, a download's bar, a sheet, a select's list. */
const BARS = 'ion-tab-bar, ion-footer, .qv-popover-download .popover-content, .popover-viewport, .alert-wrapper';
/** A sheet ends above the edge by the phone's safe area. */
const GAP = 40;

/** Keeps toasts above the buttons at the bottom of the screen, also when they come, go or grow while a toast is shown. */
export function liftToasts(document: Document): void {
  const { documentElement: root, body } = document;
  let frame = 0;
  const lift = () => {
    frame = 0;
    if (!body.querySelector('ion-toast')) {
      changes.disconnect();
      return sizes.disconnect();
    }
    for (const bar of document.querySelectorAll(BARS)) sizes.observe(bar, { box: 'border-box' });
    // Not on the toast itself: the observer would hear of it, and measure for ever.
    root.style.setProperty('--bars-below', `${heightOfBars(document)}px`);
  };
  const liftSoon = () => (frame ||= requestAnimationFrame(lift));
  const changes = new MutationObserver(liftSoon);
  const sizes = new ResizeObserver(liftSoon);
  document.addEventListener('ionToastWillPresent', () => {
    lift();
    changes.observe(body, { subtree: true, childList: true, attributeFilter: ['class', 'hidden'] });
  });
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
