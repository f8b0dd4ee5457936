import { isEndless } from '@platform/player/drawing';
import DOMPurify from 'dompurify';
import { addressOf } from './media/load-by-stage';
import { currentTheme } from './running';

const purifier = DOMPurify(window);
purifier.addHook('uponSanitizeAttribute', ({ localName }, attribute) => {
  const { attrName: name, attrValue: value } = attribute;
  if (/^(src|poster)$/.test(name) || (localName === 'image' && /^(xlink:)?href$/.test(name)))
    attribute.attrValue = inLesson(value);
  if (name === 'style') attribute.attrValue = styleOf(value);
});

/** An address in a lesson's page text, which would count from the player's page. */
function inLesson(address: string): string {
  const isWhole = /^\s*(#|\/\/|[a-z][\w+.-]*:)/i.test(address);
  return isWhole ? address : (addressOf(address.trim(), currentTheme()?._basePath ?? '') ?? '');
}

/** A lesson's inline style, with its pictures. The browser reads it, and then all addresses are written in one way. */
export function styleOf(written: string): string {
  const { style } = document.createElement('div');
  style.cssText = written;
  return style.cssText.replace(
    /\burl\("([^"\\]*(?:\\.[^"\\]*)*)"\)/g,
    (_, address: string) => `url("${inLesson(address)}")`,
  );
}

/**
 * A lesson's markup as nodes. This frame reaches the user's account, so nothing in it may run, take the frame to
 * another page, or restyle or pose as a part of the player. Throws when a drawing in it would keep the app from answering.
 */
export function markupOf(markup: string): DocumentFragment {
  // A popover would lie above the whole page, the way out included.
  const rules = { RETURN_DOM_FRAGMENT: true as const, FORBID_TAGS: ['style', 'form'], FORBID_ATTR: ['popover'] };
  const fragment = purifier.sanitize(markup, rules) ?? new DocumentFragment();
  for (const element of fragment.querySelectorAll('[id]')) if (isPlayersId(element.id)) element.removeAttribute('id');
  refuseEndless(fragment);
  return fragment;
}

/** Drawings can use parts of others that are on the page already. */
function refuseEndless(fragment: DocumentFragment): void {
  if (!fragment.querySelector('svg')) return;
  const shown = document.querySelectorAll('[data-lesson]:has(svg)');
  const writer = new XMLSerializer();
  const drawings = [...shown, fragment].map((each) => writer.serializeToString(each)).join('');
  if (isEndless(drawings)) throw new Error('A drawing of the lesson has no end.');
}

/** Those that the player looks up; the loading panel is not always there. */
const PLAYERS_IDS = ['player', 'gameArea', 'gameCanvas', 'overlay', 'loading', 'loaderArea'];

/** Whether the id names a part of the page that no lesson has put there. */
export function isPlayersId(id: string): boolean {
  const holder = document.getElementById(id);
  return PLAYERS_IDS.includes(id) || (!!holder && !holder.closest('[data-lesson]'));
}
