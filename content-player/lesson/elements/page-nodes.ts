import { lessonStageId } from '../../core/state';
import { openInBrowser } from '../../host/app-window';
import { pageElement, pressByKeys } from '../../player/view';
import { EventManager } from '../actions/event-manager';
import { isPlayersId } from '../markup';
import { PageElementNode } from '../scene';
import type { Box } from './box';
import type { Plugin } from './element';

/** The element of the lesson in which each stands. */
const holders = new WeakMap<Element, Plugin>();

/**
 * Lays an element of the page over the canvas. In its holder it takes the place of one with the same id. Others keep theirs: a
 * grid repeats its fields in each cell.
 */
export function placeOnPage<Html extends HTMLElement>(
  html: Html,
  id: string,
  box: Box,
  holder: Plugin,
): PageElementNode<Html> {
  if (id && !isPlayersId(id)) {
    for (const namesake of withId(id)) if (holders.get(namesake) === holder) namesake.remove();
    html.id = id;
    holders.set(html, holder);
  }
  html.dataset['lesson'] = '';
  Object.assign(html.style, { width: `${box.w}px`, height: `${box.h}px` });
  const node = Object.assign(new PageElementNode(html), { x: box.x, y: box.y });
  pageElement('gameArea').prepend(html);
  return node;
}

export const withId = (id: string) => document.querySelectorAll<HTMLElement>(`#${CSS.escape(id)}`);

/** Children with `data-event` fire that event on the stage. Links open outside: the frame must stay the player's. */
export function wireMarkup(holder: HTMLElement): void {
  for (const child of holder.querySelectorAll<HTMLElement>(':scope > [data-event]')) {
    pressByKeys(child);
    child.addEventListener('click', (click) => {
      click.preventDefault();
      triggerEvent(child.getAttribute('data-event') ?? '');
    });
  }
  holder.addEventListener('click', (click) => {
    const link = (click.target as Element).closest('a, area');
    if (!link || click.defaultPrevented) return;
    click.preventDefault();
    openInBrowser(link.getAttribute('href') ?? '').catch((error) => console.warn('The link cannot be opened', error));
  });
}

export function triggerEvent(name: string): void {
  EventManager.dispatchEvent(lessonStageId(), name);
  console.info(`Triggered event ${name}`);
}
