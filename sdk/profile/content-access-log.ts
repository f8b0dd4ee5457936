/*
 * Keeps one row for each profile and content, with the time of the last access, the type and the
 * learner's state. Adding updates the row or, if there is none, inserts it; reading turns rows
 * back into records and parses the state.
 */
import { SdkContentUtil } from '../content/content-util';
import type { DbService, Row } from '../db/types';
import { type ContentAccess, type ContentAccessFilterCriteria, ContentAccessStatus } from './types';

/** Which contents each profile has opened, and how far it got. */
export class ContentAccessLog {
  constructor(private readonly db: DbService) {}

  add(uid: string, { contentId, contentType, contentLearnerState }: ContentAccess): Promise<boolean> {
    const known = { table: 'content_access', selection: 'uid = ? AND identifier = ?', selectionArgs: [uid, contentId] };
    const modelJson: Row = {
      uid,
      identifier: contentId,
      epoch_timestamp: Date.now(),
      content_type: contentType.toLowerCase(),
    };
    // Without a new state the one of the last time stays.
    if (contentLearnerState) modelJson['learner_state'] = JSON.stringify(contentLearnerState.learnerState) ?? null;
    // Update and insert share a transaction, so that no other write comes between them and makes a
    // second row. The status is set on insertion only: a later access leaves it as it is.
    return this.db.transaction(async (tx) => {
      if ((await tx.update({ ...known, modelJson })) > 0) return true;
      const first = { ...modelJson, status: ContentAccessStatus.PLAYED };
      return (await tx.insert({ table: 'content_access', modelJson: first })) > 0;
    });
  }

  async read({ uid, contentId }: ContentAccessFilterCriteria): Promise<ContentAccess[]> {
    const filter = SdkContentUtil.getUidnIdentifierFiler(uid, contentId);
    const rows = await this.db.read({ table: 'content_access', ...filter });
    return rows.map(fromRow);
  }
}

/**
 * A row without a state still gets a `contentLearnerState`, with `learnerState` undefined inside.
 * A state that is no valid JSON makes the whole reading fail.
 */
function fromRow(row: Row): ContentAccess {
  const learnerState = row['learner_state'] as string | null;
  return {
    status: Number(row['status']),
    contentId: row['identifier'] as string,
    contentType: row['content_type'] as string,
    contentLearnerState: { learnerState: learnerState ? JSON.parse(learnerState) : undefined },
  };
}
