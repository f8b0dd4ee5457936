/*
 * Shows one file in a popup whose life hangs on a single abort controller. The close button, the
 * modal's own ways of closing, a failure and the end of the caller's turn all abort it, which
 * takes the view away and tells a document still being opened to stop. The ending of the file's
 * name decides what draws it.
 */
import { pathInAddress } from '@platform/files/address';
import { useEffect, useRef } from 'preact/hooks';
import { muted } from '../../core/state';
import { AppLables, tellError } from '../../core/texts';
import { pluginManager } from '../../player/plugins/plugin-manager';
import { showToaster } from '../../player/toast';
import { addStyles, mountView } from '../../player/view';
import { Modal } from '../modal';
import css from './linked-file.css?inline';

/** Shows a file to which a lesson links, above the lesson and until `turn` aborts. */
export function showLinkedFile(address: string, turn: AbortSignal): void {
  addStyles(css);
  const shown = new AbortController();
  const close = () => shown.abort();
  const remove = mountView(<LinkedFile address={address} signal={shown.signal} onClose={close} />);
  shown.signal.addEventListener('abort', remove);
  // Tied to the popup's own signal, so a popup closed by hand leaves no listener on `turn`. An
  // aborted signal fires no further event, so `turn` must still be running here.
  turn.addEventListener('abort', close, { signal: shown.signal });
}

interface Props {
  address: string;
  signal: AbortSignal;
  onClose(): void;
}

function LinkedFile({ address, signal, onClose }: Props) {
  // Without a slash lastIndexOf gives -1, and the slice from 0 keeps the whole address.
  const name = pathInAddress(address.slice(address.lastIndexOf('/') + 1));
  const fail = (message: string) => {
    onClose();
    showToaster('error', tellError(message));
  };
  const onError = () => fail(AppLables.somethingWrong);
  // What is neither a PDF nor a picture is tried as a film, so an unknown ending such as ".xyz"
  // lands in `onError` if the browser can't play it.
  return (
    <Modal class="linked-file" label={name} onClose={onClose}>
      <header>
        <h2 dir="auto">{name}</h2>
        <button aria-label={AppLables.close} onClick={onClose}>
          ×
        </button>
      </header>
      {/\.pdf$/i.test(name) ? (
        <Document address={address} signal={signal} onLost={fail} />
      ) : /\.(avif|gif|jpe?g|png|svg|webp)$/i.test(name) ? (
        <img src={address} alt="" onError={onError} />
      ) : (
        <video src={address} muted={muted.value} controls autoplay onError={onError} />
      )}
    </Modal>
  );
}

interface DocumentProps extends Pick<Props, 'address' | 'signal'> {
  onLost(message: string): void;
}

function Document(props: DocumentProps) {
  const block = useRef<HTMLDivElement>(null);
  // Runs once per popup, with the props of the first drawing. `void` keeps the promise from being
  // taken for a clean-up function.
  useEffect(() => void openDocument(block.current!, props), []);
  return (
    <div ref={block} tabIndex={0}>
      <p role="status">{AppLables.loading}</p>
    </div>
  );
}

/** The reader of documents is fetched when the first one is opened. */
async function openDocument(block: HTMLDivElement, { address, signal, onLost }: DocumentProps): Promise<void> {
  // A failed fetch is logged and leaves `reader` undefined. The abort is checked first, so a popup
  // closed meanwhile reports nothing.
  const reader = await pluginManager.packaged.get('org.drovan.pdfrenderer')!.load().catch(console.error);
  if (signal.aborted) return;
  if (!reader) return onLost(AppLables.missingPart);
  const { showDocument } = reader as typeof import('../org.drovan.pdfrenderer-1.0/renderer/plugin');
  showDocument(block, address, signal, onLost);
}
