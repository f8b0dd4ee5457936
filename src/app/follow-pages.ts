import { appName } from '@platform/app-version';
import { rememberFocus } from '@src/util/hold-focus';
import { SHOWN } from './close-overlays';

const OVERLAYS = ['Alert', 'Popover', 'Modal', 'ActionSheet', 'Loading'];
/** The bar of tabs is none: the tab that is shown tells by itself. */
const PAGE = 'ion-router-outlet > :not(:has(ion-router-outlet))';
/** In ms. */
const READ_EVERY = 100;

/**
 * For those who hear the screen or use it with keys: names the window after the heading of the page in front, and brings
 * the focus there; after going back, to what had opened the page above. Nothing scrolls, and who has the focus on the
 * page or in a popup already keeps it.
 */
export function followPages(app: HTMLElement): void {
  const document = app.ownerDocument;
  const header = () => app.querySelector('.qv-header')!;
  const returns = new WeakMap<EventTarget, () => void>();
  let page: HTMLElement | undefined;
  let heading: HTMLElement | undefined;
  /** What still has the focus from the page before. */
  let left: Element | undefined;
  let isNew = true;
  let name = '';
  void appName().then((known) => (name = known));

  const takeFocus = () => {
    const { activeElement: active, body } = document;
    if (!page || (active !== body && active !== left) || document.querySelector(SHOWN)) return;
    (active as HTMLElement).blur();
    const giveBack = isNew ? returns.get(page) : rememberFocus();
    giveBack?.();
    if (document.activeElement === body && heading) {
      heading.tabIndex = -1;
      heading.focus({ preventScroll: true });
    }
    // A loader may close before there is a heading.
    isNew &&= document.activeElement === body;
  };
  const readHeading = () => {
    const headings = [page!, header()].flatMap((place) => [...place.querySelectorAll('h1')]);
    const found = headings.find((each) => each.checkVisibility() && each.textContent.trim());
    document.title = found ? `${found.textContent.trim()} – ${name}` : name;
    if (!found || found === heading) return;
    heading = found;
    takeFocus();
  };
  let reading: ReturnType<typeof setTimeout> | undefined;
  // Some headings come with the server's answer. To see them costs a layout, so a list that grows is not read at each step.
  const changes = new MutationObserver(() => {
    reading ??= setTimeout(() => {
      reading = undefined;
      if (page) readHeading();
    }, READ_EVERY);
  });

  const enter = (entered: HTMLElement) => {
    page = entered;
    heading = undefined;
    isNew = true;
    left = leftBehind(document.activeElement!, page);
    changes.disconnect();
    for (const place of [page, header()]) {
      changes.observe(place, { subtree: true, childList: true, characterData: true });
    }
    readHeading();
  };
  const leave = (target: HTMLElement) => {
    returns.set(target, rememberFocus());
    if (!page || !target.contains(page)) return;
    changes.disconnect();
    page = undefined;
  };

  // These events don't bubble.
  app.addEventListener('ionViewWillLeave', ({ target }) => leave(target as HTMLElement), true);
  app.addEventListener(
    'ionViewDidEnter',
    // The header is drawn by then.
    ({ target }) => (target as HTMLElement).matches(PAGE) && setTimeout(() => enter(target as HTMLElement)),
    true,
  );
  // What had opened the popup may be gone.
  for (const kind of OVERLAYS) app.addEventListener(`ion${kind}DidDismiss`, () => setTimeout(takeFocus));
}

/** The element, if it belongs to a page that was left, or to the header. */
function leftBehind(active: Element, page: HTMLElement): Element | undefined {
  const tabs = page.closest('ion-tabs')?.querySelector('ion-tab-bar');
  const isHere = page.contains(active) || tabs?.contains(active);
  return isHere || !active.closest('.ion-page, .qv-header') ? undefined : active;
}
