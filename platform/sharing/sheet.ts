/*
 * Builds a modal dialog from the given lines and actions and turns the user's choice into one
 * promise. Each way out goes through `end`, which stops listening to the back button, removes the
 * dialog with its styles and settles the promise.
 */
import { backButton, BackPriority } from '../back-button';
import type { ShareOutcome, SheetTexts } from './types';

const STYLE = `
.share-sheet { inset: auto 0 0; width: var(--app-width, 100%); max-width: 100%; margin: 0 auto; padding: 0; border: 0;
  border-radius: 16px 16px 0 0; color: #333; background: #fff; }
.share-sheet::backdrop { background: rgb(0 0 0 / 59%); }
.share-sheet > div { display: grid; gap: 8px; padding: 20px 16px max(12px, env(safe-area-inset-bottom)); }
.share-sheet h2 { margin: 0; font-size: 16px; font-weight: 700; }
.share-sheet p { margin: 0; padding: 8px 12px; border-radius: 4px; background: #f2f2f2; font-size: 13px;
  overflow-wrap: anywhere; white-space: pre-line; unicode-bidi: plaintext; user-select: text; }
.share-sheet button { min-height: 44px; border-radius: 4px; color: #fff; background: var(--brand, #168e64); font: inherit; }
.share-sheet button:last-child { color: inherit; background: none; }`;

export interface SheetAction {
  label: string;
  run(): Promise<ShareOutcome>;
}

/** Shows what is shared and the ways to do it. Settles with the way that was taken, once the sheet is gone. */
export function showSheet(texts: SheetTexts, lines: string[], actions: SheetAction[]): Promise<ShareOutcome> {
  const dialog = add(document.body, 'dialog');
  dialog.className = 'share-sheet';
  dialog.ariaLabel = texts.title;
  add(dialog, 'style', STYLE);
  // The dialog has no padding, so a tap on the sheet lands in this div; only the backdrop has the
  // dialog as its target.
  const sheet = add(dialog, 'div');
  add(sheet, 'h2', texts.title);
  for (const line of lines) add(sheet, 'p', line);

  return new Promise((resolve) => {
    const end = (outcome: ShareOutcome | Promise<ShareOutcome>) => {
      releaseBack();
      dialog.remove();
      // A promise given here is followed: the sheet is gone at once, but the caller waits for the
      // action and gets its rejection.
      resolve(outcome);
    };
    const cancel = () => end('cancelled');
    const releaseBack = backButton.subscribeWithPriority(BackPriority.COVER, cancel);
    // `run` starts within the click, since the browser's own share needs a fresh tap.
    for (const { label, run } of actions) add(sheet, 'button', label).onclick = () => end(run());
    // Added last, because the style's `button:last-child` draws it without a background.
    add(sheet, 'button', texts.close).onclick = cancel;
    // Escape closes the dialog without any button; without this the promise would stay open.
    dialog.onclose = cancel;
    // A tap on the backdrop reaches the dialog itself.
    dialog.onclick = ({ target }) => void (target === dialog && cancel());
    dialog.showModal();
  });
}

function add<Tag extends keyof HTMLElementTagNameMap>(parent: HTMLElement, tag: Tag, textContent = '') {
  return parent.appendChild(Object.assign(document.createElement(tag), { textContent }));
}
