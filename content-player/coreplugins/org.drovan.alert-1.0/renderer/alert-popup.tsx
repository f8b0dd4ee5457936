/*
 * Draws an alert's message with its details folded away until the user asks for them. Whether they
 * are unfolded is kept here, while closing is left to the caller's `onExit`. The details come as
 * one text, so that what is shown is also what gets copied.
 */
import { useSignal } from '@preact/signals';
import type { AlertData } from '../../../core/events';
import { globalConfig } from '../../../core/state';
import { AppLables } from '../../../core/texts';
import { plainText } from '../../../player/toast';
import { focusOnShow } from '../../../player/view';

interface Props {
  alert: AlertData;
  icons: { open: string; closed: string };
  onExit(): void;
}

/**
 * `data` is either a text or an object with two parts, which are put on lines of their own. With {
 * text: 'A' } alone the join gives "A" and a line break, which trim removes.
 */
export function AlertPopup({ alert: { text = '', data = '' }, icons, onExit }: Props) {
  const isOpen = useSignal(false);
  return (
    <div class="pc-backdrop pc-alert">
      <div class="pc-card" role="alertdialog" aria-labelledby="alertText" tabIndex={-1} ref={focusOnShow}>
        <p id="alertText">{plainText(text)}</p>
        {isOpen.value && <Details text={typeof data === 'string' ? data : [data.text, data.data].join('\n').trim()} />}
        <div class="pc-actions">
          <button class="pc-button pc-outline" aria-expanded={isOpen} onClick={() => (isOpen.value = !isOpen.value)}>
            {AppLables.details}
            <img src={isOpen.value ? icons.open : icons.closed} alt="" />
          </button>
          <button class="pc-button" onClick={onExit}>
            {AppLables.exit}
          </button>
        </div>
      </div>
    </div>
  );
}

/**
 * The button's label doubles as the answer to a copy. Folding the details away drops it, so they
 * open again with the first label.
 */
function Details({ text }: { text: string }) {
  const copyAnswer = useSignal(AppLables.copy);
  const copy = async () => {
    // Browsers offer the clipboard only to pages in a secure context.
    if (!navigator.clipboard) return AppLables.notCopied;
    return navigator.clipboard.writeText(text).then(
      () => AppLables.copied,
      () => AppLables.notCopied,
    );
  };
  return (
    <div class="pc-alert-details">
      <textarea id="copyTarget" aria-label={AppLables.details} readOnly rows={3} value={text} />
      <small>Player {globalConfig.value.canvasVersion}</small>
      <button onClick={async () => (copyAnswer.value = await copy())}>{copyAnswer}</button>
    </div>
  );
}
