/*
 * Measures what the SDK's lists and books cost on top of the database reads beneath them. It fills
 * a database with lessons and a record of use for each, and times two listings against their own
 * SQL. Only then does it store a book whose chapters hold some of those lessons, so that the
 * listings never meet its rows, and times the search for the next lesson and the building of the
 * tree against a read of the book's rows.
 */
import { ChildContentsHandler } from '@sdk/content/child-contents-handler';
import { ContentDecorator } from '@sdk/content/content-decorator';
import { ContentList } from '@sdk/content/content-list';
import { ContentMarkerHandler } from '@sdk/content/content-marker-handler';
import { fetchFromDBForAll } from '@sdk/content-upkeep/content-rows';
import { GetContentsHandler } from '@sdk/content/get-contents-handler';
import { contentRow, openDatabase, profilesOf, store } from '@sdk/content/testing';
import { type ContentData, MimeType } from '@sdk/content/types';
import { ContentFeedbackServiceImpl } from '@sdk/feedback/content-feedback-service-impl';

/**
 * Lessons go round these lists by their number, and the shelf below asks for the first board, the
 * first medium and classes 1, 3 and 5. That fits lessons 0, 12 and 24 of every 60: 251 of 5,000.
 */
const BOARDS = ['Vasantpur State Board', 'Suryagarh State Board', 'Neelkot State Board', 'Open School'];
const MEDIUMS = ['English', 'Hindi', 'Urdu'];

/** Metadata as the platform writes it: some 3,000 characters. */
function metadata(i: number): Partial<ContentData> & { identifier: string } {
  return {
    ...{ identifier: `do_${i}`, name: `Lesson ${i}`, contentType: 'Resource', pkgVersion: 1, status: 'Live' },
    ...{ board: BOARDS[i % 4], medium: [MEDIUMS[i % 3]], gradeLevel: [`Class ${(i % 10) + 1}`], subject: ['Science'] },
    description: 'What a magnet pulls, and what it leaves alone. '.repeat(30),
    keywords: Array.from({ length: 60 }, (_, k) => `keyword ${i} ${k}`),
  };
}

/** The best time of each work, in milliseconds. They take turns: other work on the machine slows all of them down. */
async function time(...works: (() => Promise<unknown>)[]): Promise<number[]> {
  // Infinity lets the first run count, whatever it takes.
  const best = works.map(() => Infinity);
  for (let run = 0; run < 5; run++) {
    for (const [i, work] of works.entries()) {
      const start = performance.now();
      await work();
      best[i] = Math.min(best[i], performance.now() - start);
    }
  }
  return best;
}

/**
 * Lists and books on a device that holds many contents, beside plain SQLite reads of the same rows. Every figure is a
 * ratio of two measurements of this run, but for the one in milliseconds.
 */
export async function benchContents(count = 5_000): Promise<Record<string, number>> {
  const db = await openDatabase();
  const lessons = Array.from({ length: count }, (_, i) => contentRow(metadata(i)));
  await store(db, 'content', lessons);
  // Each lesson has been opened once by the same user, at a time equal to its number, so that the
  // listing with records of use has one to attach for every lesson.
  await store(
    db,
    'content_access',
    lessons.map(({ identifier }, i) => ({ uid: 'asha', identifier, epoch_timestamp: i })),
  );

  const handler = new GetContentsHandler();
  const profiles = profilesOf('asha');
  const feedback = new ContentFeedbackServiceImpl(db, profiles, undefined as never);
  const decorator = new ContentDecorator(profiles, feedback, new ContentMarkerHandler(db));
  const list = new ContentList(db, handler, decorator);
  const shelf = { uid: 'asha', board: [BOARDS[0]], medium: [MEDIUMS[0]], grade: ['Class 1', 'Class 3', 'Class 5'] };
  const everything = { uid: 'asha', attachContentAccess: true, attachFeedback: true };
  // The plain read runs the very query that the handler builds for this request. What the list
  // takes beyond it is therefore its own work on the rows.
  const listing = (request: object) => {
    const { sql, args } = handler.getAllLocalContentQuery(request);
    return time(
      () => db.execute(sql, false, args),
      () => list.getContents(request),
    );
  };
  const [plainShelf, wholeShelf] = await listing(shelf);
  const [plainAll, wholeAll] = await listing(everything);

  // A chapter for every 100 lessons, with 20 lessons in each: 50 chapters and 1,000 lessons for a
  // count of 5,000. The count must be at least 1,100, or no chapter follows chapter_9, where the
  // search below sets out.
  const chapters = Array.from({ length: count / 100 }, (_, i) => `chapter_${i}`);
  // Chapter 9 holds do_180 to do_199.
  const lessonsOf = (i: number) => lessons.slice(i * 20, i * 20 + 20).map(({ identifier }) => identifier);
  const collection = (identifier: string, children: string[], childNodes: string[]) =>
    contentRow({
      ...{ identifier, mimeType: MimeType.COLLECTION, contentType: 'TextBook', childNodes },
      children: children.map((child, index) => ({ identifier: child, index })),
    });
  // The chapters and their lessons without the book itself: 1,050 identifiers for a count of
  // 5,000.
  const nodes = [...chapters, ...chapters.flatMap((_, i) => lessonsOf(i))];
  await store(db, 'content', [
    collection('book', chapters, nodes),
    ...chapters.map((chapter, i) => collection(chapter, lessonsOf(i), lessonsOf(i))),
  ]);
  const book = new ChildContentsHandler(db);
  // The path from the book down to the chapter of do_199. That is the chapter's last lesson, so
  // the one after it, do_200, lies in the next chapter and the search has to leave this one.
  const hierarchyInfo = ['book', 'chapter_9'].map((identifier) => ({ identifier, contentType: 'textbook' }));
  const [readingNodes, goingOn, opening] = await time(
    () => fetchFromDBForAll(db, nodes),
    () => book.getRelevantContent({ hierarchyInfo, contentIdentifier: 'do_199', next: true }),
    () => book.getChildContents({ contentId: 'book' }),
  );
  return {
    'a shelf of a board, medium and grades, ms over plain SQLite': wholeShelf - plainShelf,
    'a shelf : plain SQLite': wholeShelf / plainShelf,
    'everything with its records of use : plain SQLite': wholeAll / plainAll,
    'the next lesson of a big book : reading its rows': goingOn / readingNodes,
    'the tree of a big book : reading its rows': opening / readingNodes,
  };
}
