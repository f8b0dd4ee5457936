import { type ContentImportedEvent, type ContentImportResponse, ContentImportStatus } from '@sdk';
import type { TextKey } from '@src/texts';

/** What came of a package from another app. */
export interface ImportOutcome {
  /** What the user is told, and what fills its placeholders. */
  text: TextKey;
  fields?: object;
  /** Of a refusal, as reports know it. */
  code?: string;
  /** What the package leads to; nothing when it was refused. */
  contentId?: string;
  /** The phone has all that the package holds. */
  isWhole?: boolean;
}

const REFUSALS: Partial<Record<ContentImportStatus, ImportOutcome>> = {
  [ContentImportStatus.ALREADY_EXIST]: { text: 'CONTENT_ALREADY_EXIST', code: 'CONTENT_ALREADY_EXIST' },
  [ContentImportStatus.IMPORT_FAILED]: { text: 'CONTENT_IMPORTED_FAILED', code: 'CONTENT_IMPORTED_FAILED' },
  [ContentImportStatus.NOT_FOUND]: { text: 'CONTENT_IMPORTED_FAILED', code: 'NOT_FOUND' },
  [ContentImportStatus.NOT_COMPATIBLE]: { text: 'FILE_NEEDS_NEWER_APP' },
};

/** Reads the answer of an import, and the event of its end, if there was one. */
export function outcomeOf(responses: ContentImportResponse[], end: ContentImportedEvent['payload']): ImportOutcome {
  const refusal = responses.map(({ status }) => REFUSALS[status]).find(Boolean);
  const { contentId, damaged, isOutdated } = end ?? {};
  if (isOutdated) return { text: 'FILE_IS_OUTDATED', ...(refusal ? { code: refusal.code } : { contentId }) };
  if (refusal) return refusal;
  // An expired package brings nothing.
  if (!contentId) return { text: 'CONTENT_IMPORTED_FAILED' };
  if (damaged) return { text: 'FILE_IN_PART', fields: { count: damaged }, contentId };
  return { text: 'CONTENT_IMPORTED', contentId, isWhole: true };
}
