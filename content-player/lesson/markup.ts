import DOMPurify from 'dompurify';

/**
 * A lesson's markup as nodes. This frame reaches the user's account, so nothing in it may run, take the frame to
 * another page, or restyle or pose as a part of the player.
 */
export function markupOf(markup: string): DocumentFragment {
  // A popover would lie above the whole page, the way out included.
  const rules = { RETURN_DOM_FRAGMENT: true as const, FORBID_TAGS: ['style', 'form'], FORBID_ATTR: ['popover'] };
  const fragment = DOMPurify.sanitize(markup, rules) ?? new DocumentFragment();
  for (const element of fragment.querySelectorAll('[id]')) if (isPlayersId(element.id)) element.removeAttribute('id');
  return fragment;
}

/** Those that the player looks up; the loading panel is not always there. */
const PLAYERS_IDS = ['player', 'gameArea', 'gameCanvas', 'overlay', 'loading', 'loaderArea'];

/** Whether the id names a part of the page that no lesson has put there. */
export function isPlayersId(id: string): boolean {
  const holder = document.getElementById(id);
  return PLAYERS_IDS.includes(id) || (!!holder && !holder.closest('[data-lesson]'));
}
