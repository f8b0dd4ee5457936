import { resolvePluginResource } from '../../../player/plugins/plugin-manager';
import { addStyles } from '../../../player/view';
import manifest from '../manifest.json';
import { messageOf, PdfPages } from './pdf-pages';
import css from './pdf.css?inline';
import { watchPinch, zoomedIn, zoomedOut } from './zoom';

/**
 * Shows a document to which a content links in `block`, in place of what stands there meanwhile. `onLost` hears what the reader is
 * told when it can't be had.
 */
export function showDocument(
  block: HTMLDivElement,
  address: string,
  signal: AbortSignal,
  onLost: (message: string) => void,
): void {
  addStyles(css);
  block.className = 'qv-pdf';
  const meanwhile = block.firstElementChild;
  block.prepend(Object.assign(document.createElement('div'), { className: 'pdfViewer' }));
  const fail = (cause: unknown) => signal.aborted || onLost(messageOf(cause));
  const pages = new PdfPages(block, { signal, onProgress: () => undefined, onLost: fail });
  watchPinch(block, (isOpening, x, y) => pages.zoom(isOpening ? zoomedIn : zoomedOut, x, y), signal);
  pages
    .load(address, resolvePluginResource(manifest.id, manifest.ver, 'renderer/libs/'))
    .then(() => meanwhile?.remove(), fail);
}
