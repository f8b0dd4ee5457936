import type { PageView } from './sheet';

/** Of what the library tells about something that was laid over a page. */
interface Annotation {
  id: string;
  subtype: string;
  hasAppearance: boolean;
  contentsObj?: { str: string };
  /** What it answers, and whether it does: it may also only belong to it. */
  inReplyTo?: string;
  replyType?: 'R' | 'Group';
  /** Such as "Accepted", of an answer that says no more. */
  state?: string;
}

/** These say all that they have to say on the page itself. */
const PLAIN = ['Link', 'Widget', 'FreeText', 'Popup'];

/**
 * What somebody has written to a mark on the page opens by a tap. Notes and stamps that bring no drawing of their own are
 * drawn here: the library leaves that to its viewer.
 */
export async function showNotes({ div, pdfPage }: PageView): Promise<void> {
  // To tell of them, the library reads the whole text of a page.
  if (!div.querySelector('.annotationLayer > :not(.linkAnnotation)')) return;
  const annotations: Annotation[] = (await pdfPage?.getAnnotations()) ?? [];
  const isReply = ({ inReplyTo, replyType }: Annotation) => inReplyTo && replyType !== 'Group';
  for (const annotation of annotations) {
    const { id, subtype, hasAppearance } = annotation;
    const place = div.querySelector<HTMLElement>(`[data-annotation-id="${id}"]`);
    if (!place || place.querySelector('.qv-note') || PLAIN.includes(subtype)) continue;
    const replies = annotations.filter((each) => isReply(each) && each.inReplyTo === id && !each.state);
    const texts = [annotation, ...replies].flatMap(({ contentsObj }) => contentsObj?.str || []);
    place.hidden = !!isReply(annotation);
    if (texts.length) place.append(...noteOf(texts, hasAppearance ? '' : subtype));
  }
}

function noteOf(texts: string[], kind: string): HTMLElement[] {
  const text = Object.assign(document.createElement('div'), { className: 'qv-note-text', popover: 'auto' });
  text.append(...texts.map((each) => Object.assign(document.createElement('p'), { textContent: each, dir: 'auto' })));
  const note = Object.assign(document.createElement('button'), { className: 'qv-note', ariaLabel: texts[0] });
  note.popoverTargetElement = text;
  note.dir = 'auto';
  if (kind === 'Text') note.textContent = '✎';
  if (kind === 'Stamp') note.textContent = texts[0];
  note.dataset['kind'] = kind;
  return [note, text];
}
