import { of } from 'rxjs';
import type { ContentRow } from '../content-upkeep/content-rows';
import { DbServiceImpl } from '../db/db-service-impl';
import { DB_VERSION, migrations } from '../db/migrations';
import type { DbService } from '../db/types';
import type { ProfileService } from '../profile/types';
import { SdkContentUtil } from './content-util';
import type { ContentData } from './records';
import { MimeType, State, Visibility } from './values';

/** An empty database of its own. */
export async function openDatabase(): Promise<DbService> {
  // The random name keeps tests from seeing each other's rows.
  const db = new DbServiceImpl({ dbName: `contents-${crypto.randomUUID()}.db` }, DB_VERSION, migrations);
  await db.init();
  return db;
}

/** A row of a lesson on the device, unless told otherwise. */
export function contentRow(data: Partial<ContentData> & { identifier: string }, row: Partial<ContentRow> = {}) {
  const { identifier } = data;
  const metadata = { name: identifier, mimeType: 'application/pdf', contentType: 'Resource', pkgVersion: 1, ...data };
  const model = SdkContentUtil.constructContentDBModel(metadata, {
    visibility: data.visibility ?? Visibility.DEFAULT,
    content_state: State.ARTIFACT_AVAILABLE,
    path: `file:///device/internal/files/content/${identifier}/`,
  });
  // The order matters: the model replaces the two defaults, and `row` replaces any column of
  // either.
  return { server_last_updated_on: null, ref_count: 1, ...model, ...row } satisfies ContentRow;
}

export async function store(db: DbService, table: string, rows: Record<string, string | number | null>[]) {
  // The first row sets the columns for all, so there must be at least one row, and the others need
  // the same keys.
  const columns = Object.keys(rows[0]);
  const sql = `INSERT INTO ${table} (${columns.join()}) VALUES (${columns.map(() => '?').join()})`;
  await db.executeMany(
    sql,
    rows.map((row) => columns.map((column) => row[column])),
  );
}

/** The user of these tests, with what he opened. */
export const profilesOf = (uid: string, contentAccess: { contentId: string }[] = []) =>
  ({
    // Just these two methods exist, which the cast hides from the compiler. Without a `contentId`,
    // all accesses are returned.
    getActiveProfileSession: () => of({ uid, sid: 'session', createdTime: 0 }),
    getAllContentAccess: ({ contentId }) =>
      of(contentAccess.filter((each) => !contentId || each.contentId === contentId)),
  }) as Partial<ProfileService> as ProfileService;

/** A book of so many levels with two chapters each, of which both hold both of the next level. */
export function tangle(levels: number): ContentData[] {
  // Few records make a huge tree: n levels give 2n + 1 records but 2^(n+1) - 1 nodes once
  // unfolded. Two levels are 5 records and 7 nodes; twenty are 41 records and 2,097,151 nodes.
  const level = (n: number) => (n > levels ? [] : [`left-${n}`, `right-${n}`]);
  const holding = (identifier: string, n: number, visibility: Visibility) => ({
    ...{ identifier, name: identifier, mimeType: MimeType.COLLECTION, visibility },
    children: level(n).map((child) => ({ identifier: child })),
  });
  const chapters = Array.from({ length: levels }, (_, i) =>
    level(i + 1).map((id) => holding(id, i + 2, Visibility.PARENT)),
  );
  return [holding('tangle', 1, Visibility.DEFAULT), ...chapters.flat()];
}
