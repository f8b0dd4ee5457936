/*
 * Gives lessons that no download holds a holder again, by rewriting the child lists of books from
 * the manifests in their folders. The lessons come first, then the books. A book is written only
 * when its manifest contains one of those lessons.
 */
import { files } from '@platform/files';
import { parseManifest } from '../content-package/read-manifest';
import { FileName } from '../content/values';
import type { DbStatements } from '../db/types';
import { toAttributeText } from '../util/attribute-text';
import { toFileUrl } from '../util/paths';
import { BOOKS, UNHELD } from './holders';

/** Has each book name all that its package has brought. A former version of the app took it in as it was written. */
export async function nameParts(db: DbStatements): Promise<void> {
  const unheld = new Set((await db.execute<{ identifier: string }>(`SELECT identifier ${UNHELD}`)).map(idOf));
  // Without such lessons no book is queried and no manifest read.
  const books = unheld.size
    ? await db.execute<{ identifier: string; path: string }>(`SELECT identifier, path ${BOOKS}`)
    : [];
  for (const { identifier, path } of books) {
    // A manifest that can't be read costs only this book its update.
    try {
      const { items } = parseManifest(await files.readAsText(toFileUrl(path) + FileName.MANIFEST)).archive;
      if (!items.some((item) => unheld.has(item.identifier))) continue;
      const named = items.find((item) => item.identifier === identifier)?.childNodes ?? [];
      // Both columns carry the same list, one as JSON and one as searchable text, so they change
      // together.
      await db.execute(
        "UPDATE content SET local_data = json_set(local_data, '$.childNodes', json(?)), child_nodes = ? WHERE identifier = ?",
        false,
        [JSON.stringify(named), toAttributeText([...named]), identifier],
      );
    } catch (error) {
      console.warn(`What came with ${identifier} is not known`, error);
    }
  }
}

const idOf = ({ identifier }: { identifier: string }) => identifier;
