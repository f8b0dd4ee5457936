/**
 * Brings the focus into a part of a page that covers the others: as under a popover, nobody can reach these until the
 * function that it answers is called.
 */
export function holdFocus(cover: HTMLElement): () => void {
  const covered = [...cover.parentElement!.children].filter(
    (part): part is HTMLElement => part instanceof HTMLElement && part !== cover && !part.inert,
  );
  for (const part of covered) part.inert = true;
  if (!cover.contains(document.activeElement)) cover.querySelector('button')?.focus();
  return () => {
    for (const part of covered) part.inert = false;
  };
}

/** What had the focus last on a page, and all that this lay in, from the inside out: by now it may be gone. */
let places: Element[] = [];
document.addEventListener('focusin', ({ target }) => {
  if (!(target instanceof Element) || target.closest('ion-popover, ion-modal')) return;
  places = [];
  // A page's heading has it only until its user goes on from there.
  for (
    let place = target.matches('h1') ? null : target;
    place?.closest('.ion-page, header');
    place = place.parentElement
  ) {
    places.push(place);
  }
});

const FOCUSABLE = 'button:enabled, a[href], [tabindex="0"]';

/**
 * Answers how to bring the focus back to where the user was last, or near it, when it is nowhere else by then. A text field
 * doesn't get it, as that would open the keyboard.
 */
export function rememberFocus(): () => void {
  const before = places;
  return () => {
    for (const place of before) {
      if (document.activeElement !== document.body) return;
      const near = place.matches(FOCUSABLE) ? [place] : [...place.querySelectorAll(FOCUSABLE)];
      // The header makes its buttons anew for each page.
      const target = near.find((each) => each.isEqualNode(before[0]!)) ?? near[0];
      if (target instanceof HTMLElement) target.focus({ preventScroll: true });
    }
  };
}
