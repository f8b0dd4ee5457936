import { render, type ComponentChild } from 'preact';
import { globalConfig } from '../core/state';

const added = new Set<string>();

/** Adds a style sheet to the page, once. */
export function addStyles(css: string): void {
  if (added.has(css)) return;
  added.add(css);
  document.head.append(Object.assign(document.createElement('style'), { textContent: css }));
}

/** Puts a view into the page, outside the game area. Answers the function that removes it. */
export function mountView(view: ComponentChild): () => void {
  const holder = Object.assign(document.createElement('div'), { className: 'content-holder' });
  document.body.append(holder);
  render(view, holder);
  return () => {
    render(null, holder);
    holder.remove();
  };
}

/** The address of one of the page's own pictures. */
export const iconUrl = (name: string): string => globalConfig.value.assetbase + name;

/** One of the elements that the page always has. */
export function pageElement(id: 'player' | 'gameArea' | 'gameCanvas' | 'overlay' | 'loading'): HTMLElement {
  const element = document.getElementById(id);
  if (!element) throw new Error(`The page has lost its element "${id}".`);
  return element;
}

/** Removes all that a content has put into the game area. */
export function removeHtmlElements(): void {
  for (const child of [...pageElement('gameArea').children]) {
    if (!child.matches('#overlay, #gameCanvas, .pc-spoken')) child.remove();
  }
}

/** As the `ref` of a popup: keyboards and screen readers go on there. */
export const focusOnShow = (element: HTMLElement | null): void => element?.focus({ preventScroll: true });

/** As the `ref` of a page that covers the player: until it goes, nobody reaches what lies below it. */
export const coverPlayer = (element: HTMLElement | null): void => {
  pageElement('player').inert = !!element;
  focusOnShow(element);
};

/** Lets keys press what isn't a button by itself. */
export function pressByKeys(element: HTMLElement): void {
  if (element.tabIndex >= 0) return;
  Object.assign(element, { tabIndex: 0, role: 'button' });
  element.addEventListener('keydown', (event) => {
    if (event.target !== element || !['Enter', ' '].includes(event.key)) return;
    event.preventDefault();
    element.click();
  });
}
