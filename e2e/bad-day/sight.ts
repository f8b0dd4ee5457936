/** Something to tap. */
export interface Control {
  /** The same for the cards of a list. */
  kind: string;
  name: string;
  isField: boolean;
  /** It stands out, as "Play" and "Save" do. */
  isMain: boolean;
}

/** What a user has before her at one moment. */
export interface Sight {
  address: string;
  /** The element of the page in front. */
  screen: string;
  /** The element of what lies over it. */
  popup?: string;
  /** What stands in the place of the app, such as "The app was closed". */
  notice?: string;
  /** Also those that only a screen reader says. */
  texts: string[];
  /** Those of the popup, or else of the page; also those that she has to scroll to. */
  controls: Control[];
  loaders: string[];
  isBlank: boolean;
  isMoving: boolean;
  /** Whether a finger gets through to any of the controls. */
  takesTaps: boolean;
  canGoBack: boolean;
}

export interface Looked {
  /** Scrolls to a control of the last sight, and answers where to tap it; nothing when it is covered or gone. */
  aimAt(index: number, shares: Point): Point | undefined;
}

type Point = [x: number, y: number];

/** Runs in the page, so it can use nothing of this file but types. It sees into shadow trees and the player's frame. */
export function look(): Sight {
  const FIELDS = 'textarea, input:not([type=checkbox], [type=radio], [type=range], [type=file])';
  /** These have no controls that we could know of, and are tapped anywhere. */
  const SURFACES = 'canvas, video, iframe:not(#contentPlayer)';
  const CONTROLS = `${SURFACES}, button, a[href], input, textarea, select, summary, tbody tr, [tabindex="0"], [role=button],
    ion-select, ion-tab-button, ion-toggle, ion-checkbox, ion-radio, app-notification-item`;
  const POPUPS = `dialog:modal, body > [role=alert], app-walkthrough, ion-menu, ion-loading, ion-alert, ion-modal,
    ion-action-sheet, ion-popover:not([aria-modal=false])`;
  const LOADERS = `ion-loading, ion-spinner:not(ion-refresher *), app-skeleton-item, [aria-busy=true],
    [role=progressbar]:not([aria-valuenow], ion-spinner), #loading, .loader-popup`;

  const shownIn = (element: Element): Element[] => {
    if (element.matches('.ion-page-hidden, .overlay-hidden, script, style, svg')) return [];
    const isShown = element.checkVisibility({ visibilityProperty: true });
    const framed = isShown && (element as HTMLIFrameElement).contentDocument?.body;
    const children = [...(element.shadowRoot?.children ?? []), ...element.children, ...(framed ? [framed] : [])];
    return [...(isShown ? [element] : []), ...children.flatMap(shownIn)];
  };
  const ownText = ({ childNodes }: Element) =>
    [...childNodes]
      .map((node) => (node.nodeType === Node.TEXT_NODE ? node.textContent : ''))
      .join('')
      .trim();
  const labels = (element: Element) =>
    ['aria-label', 'alt', ...(element.matches(FIELDS) ? ['placeholder'] : [])].map((name) =>
      element.getAttribute(name),
    );
  const hostOf = (element: Element) => (element.getRootNode() as Partial<ShadowRoot>).host;
  const componentOf = (element?: Element | null): string =>
    !element ? '' : /^(app|qv)-/.test(element.localName) ? element.localName : componentOf(element.parentElement);

  const placeOf = (element: Element, shares: Point): Point | undefined => {
    const box = element.getBoundingClientRect();
    const [across, down] = element.matches(SURFACES) ? shares : [0.5, 0.5];
    let [x, y] = [box.x + box.width * across, box.y + box.height * down];
    const hit = (element.getRootNode() as Document | ShadowRoot).elementFromPoint?.(x, y);
    if (!hit || !(element.contains(hit) || hit.closest('label')?.contains(element))) return undefined;
    const frameOf = ({ ownerDocument }: Element) => ownerDocument.defaultView?.frameElement;
    for (let frame = frameOf(element); frame; frame = frameOf(frame)) {
      const corner = frame.getBoundingClientRect();
      [x, y] = [x + corner.x, y + corner.y];
    }
    return [x, y];
  };

  const shown = document.body ? shownIn(document.body) : [];
  const popup = shown.findLast((element) => element.ownerDocument === document && element.matches(POPUPS));
  const page = shown.findLast((element) => element.matches('ion-router-outlet > .ion-page'));
  const isPageFilled = (element: Element) => ownText(element) || element.matches(`${FIELDS}, ${SURFACES}`);
  const controls = (popup ? shownIn(popup) : shown).filter(
    (element) =>
      element.matches(CONTROLS) && !element.matches(':disabled') && !hostOf(element)?.localName.startsWith('ion-'),
  );
  // Ionic's own animations: those of style sheets, as of a progress bar, may go on for long.
  const animations = [document, popup?.shadowRoot].flatMap((root) => root?.getAnimations() ?? []);
  const isSliding = animations.some((each) => each.constructor === Animation && each.playState === 'running');

  const looked: Looked = {
    aimAt(index, shares) {
      const control = controls[index];
      if (!placeOf(control, shares)) control.scrollIntoView({ block: 'center', inline: 'center', behavior: 'instant' });
      return placeOf(control, shares);
    },
  };
  Object.assign(window, looked);

  return {
    address: location.pathname,
    screen: page?.localName ?? 'no page',
    popup: popup && (shownIn(popup).find(({ localName }) => /^(app|qv)-/.test(localName)) ?? popup).localName,
    notice: document.querySelector('body > [role=alert] h1')?.textContent ?? undefined,
    texts: shown.flatMap((element) => [ownText(element), ...labels(element)]).filter((text): text is string => !!text),
    controls: controls.map((element) => ({
      kind: `${componentOf(element)} ${element.localName}.${element.classList[0] ?? ''}`,
      name: (labels(element).find(Boolean) || element.textContent?.trim() || element.querySelector('img')?.alt || '')
        .replace(/\s+/g, ' ')
        .slice(0, 40),
      isField: element.matches(FIELDS),
      isMain: element.matches('.main, .qv-btn-primary, .popover-color, .alert-button:last-child, ion-footer button'),
    })),
    loaders: shown.filter((element) => element.matches(LOADERS)).map((each) => componentOf(each) || each.localName),
    isBlank: !page || page.localName === 'app-tabs' || !shownIn(page).some(isPageFilled),
    isMoving: isSliding || !!document.querySelector('.ion-page-invisible'),
    takesTaps: controls.some((control) => placeOf(control, [0.5, 0.5])),
    canGoBack: !!(window as { navigation?: { canGoBack: boolean } }).navigation?.canGoBack,
  };
}
