/*
 * Checks that commits survive the sudden end of a page. An iframe stores transactions of ten rows
 * and reports the total after each; once 200 are reported it is removed in the middle of its work,
 * and this page opens the same database and counts.
 */
import { expect, test } from 'vitest';
import { database } from '.';

test('a page that is killed while it writes leaves whole transactions, and all that it was told are stored', async () => {
  const name = `killed-${Date.now()}`;
  const create = async () => void (await database.execute('CREATE TABLE t (id INTEGER PRIMARY KEY, a)'));
  const page = document.createElement('iframe');
  page.srcdoc = `<script type="module">
    import { database } from '${new URL('./index.ts', import.meta.url)}';
    await database.init('${name}', 1, () => database.execute('CREATE TABLE t (id INTEGER PRIMARY KEY, a)'));
    for (let stored = 10; ; stored += 10) {
      const transaction = await database.beginTransaction();
      for (let i = 0; i < 10; i++) void transaction.insert('t', { a: 'x'.repeat(500) });
      await transaction.endTransaction(true);
      parent.postMessage({ stored }, '*');
    }
  </script>`;
  let stored = 0;
  await new Promise<void>((resolve) => {
    addEventListener('message', ({ data }) => {
      // A message without `stored` leaves the count as it is.
      stored = data.stored ?? stored;
      if (stored >= 200) resolve();
    });
    document.body.append(page);
  });
  page.remove();

  await database.init(name, 1, create);
  const [{ count }] = (await database.execute('SELECT count(*) AS count FROM t')) as { count: number }[];
  // There may be more rows than were reported: the last transaction can be stored without its
  // message arriving.
  expect(count).toBeGreaterThanOrEqual(stored);
  // A remainder would mean that a transaction was stored in part.
  expect(count % 10).toBe(0);
  expect(await database.execute('PRAGMA integrity_check')).toEqual([{ integrity_check: 'ok' }]);
});
