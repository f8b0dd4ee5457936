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
  for (let place: Element | null = target; place?.closest('.ion-page, header'); place = place.parentElement) {
    places.push(place);
  }
});

/** Answers how to bring the focus back to where the user was last, or near it, when it is nowhere else by then. */
export function rememberFocus(): () => void {
  const before = places;
  return () => {
    for (const place of before) {
      if (document.activeElement !== document.body) return;
      const target = place.matches('button') ? place : place.querySelector('button:enabled');
      if (target instanceof HTMLElement) target.focus();
    }
  };
}
