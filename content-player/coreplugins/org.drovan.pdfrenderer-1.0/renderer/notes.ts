import type { PageView } from './sheet';

/** Of what the library tells about something that was laid over a page. */
interface Annotation {
  id: string;
  subtype: string;
  hasAppearance: boolean;
  contentsObj?: { str: string };
}

/**
 * Shows the notes and stamps of a page that bring no drawing of their own, which the library leaves to its viewer: a note
 * opens by a tap, and a stamp says what it says.
 */
export async function showNotes({ div, pdfPage }: PageView): Promise<void> {
  const annotations: Annotation[] = (await pdfPage?.getAnnotations()) ?? [];
  for (const { id, subtype, hasAppearance, contentsObj } of annotations) {
    const place = div.querySelector(`[data-annotation-id="${id}"]`);
    const text = contentsObj?.str;
    if (!place || !text || hasAppearance || place.querySelector('.qv-note, .qv-stamp')) continue;
    if (subtype === 'Text') place.append(noteOf(text));
    if (subtype === 'Stamp') place.append(paragraph(text, 'qv-stamp'));
  }
}

function noteOf(text: string): HTMLElement {
  const note = Object.assign(document.createElement('details'), { className: 'qv-note' });
  const sign = Object.assign(document.createElement('summary'), { textContent: '✎', ariaLabel: text });
  note.append(sign, paragraph(text));
  return note;
}

const paragraph = (textContent: string, className = '') =>
  Object.assign(document.createElement('p'), { textContent, className, dir: 'auto' });
