import { beforeAll, beforeEach, expect, it, test, vi } from 'vitest';
import type { DbService } from '../db/types';
import { ContentFeedbackServiceImpl } from '../feedback/content-feedback-service-impl';
import { ContentDecorator } from './content-decorator';
import { ContentList } from './content-list';
import { ContentMarkerHandler } from './content-marker-handler';
import { GetContentsHandler } from './get-contents-handler';
import type { ContentRequest, DeviceSortCriteria } from './requests';
import { contentRow, openDatabase, profilesOf, store } from './testing';
import { MarkerType, MimeType, State } from './values';

let db: DbService;
let list: ContentList;
let markers: ContentMarkerHandler;

const idsOf = async (request: ContentRequest) =>
  (await list.getContents(request)).map(({ identifier }) => identifier).sort();
const inOrder = async (request: ContentRequest) =>
  (await list.getContents(request)).map(({ identifier }) => identifier);
const use = (uid: string, identifier: string, epoch_timestamp: number) => ({ uid, identifier, epoch_timestamp });

beforeAll(async () => {
  db = await openDatabase();
  const profiles = profilesOf('asha', [{ contentId: 'maths' }, { contentId: 'film' }]);
  markers = new ContentMarkerHandler(db);
  const feedback = new ContentFeedbackServiceImpl(db, profiles, undefined as never);
  list = new ContentList(db, new GetContentsHandler(), new ContentDecorator(profiles, feedback, markers));
});

beforeEach(async () => {
  for (const table of ['content', 'content_access', 'content_marker', 'feedback']) {
    await db.execute(`DELETE FROM ${table}`);
  }
  const book = { mimeType: MimeType.COLLECTION, contentType: 'TextBook' };
  await store(db, 'content', [
    contentRow(
      { identifier: 'maths', ...book, board: 'CBSE', medium: ['English', 'Hindi'], pragma: ['external'] },
      { local_last_updated_on: '2024-01-02T00:00:00+05:30', size_on_device: 30 },
    ),
    contentRow(
      { identifier: 'physics', ...book, board: 'CBSE Board', medium: ['Hindi'], pragma: ['ads', 'external'] },
      { local_last_updated_on: '2024-01-03T00:00:00+05:30', size_on_device: 10 },
    ),
    contentRow(
      { identifier: 'film', audience: ['Instructor', 'Learner'], board: '100%_state' },
      { local_last_updated_on: '2024-01-01T00:00:00+05:30', size_on_device: 20 },
    ),
    contentRow({ identifier: 'lesson', visibility: 'Parent' }),
    contentRow({ identifier: 'deleted' }, { content_state: State.ONLY_SPINE }),
    contentRow({ identifier: 'course', ...book, contentType: 'Course' }),
  ]);
});

test.each<[string, ContentRequest, string[]]>([
  ['everything of the usual types', {}, ['film', 'maths', 'physics']],
  ['one type', { contentTypes: ['Course'] }, ['course']],
  ['an audience in other letters', { audience: ['instructor'] }, ['film']],
  ['any of two pragmas', { pragma: ['external', 'ads'] }, ['maths', 'physics']],
  ['what lacks a pragma', { exclPragma: ['ads'], pragma: ['ads'] }, ['film', 'maths']],
  ['what lacks one of two pragmas', { exclPragma: ['external', 'ads'] }, ['film', 'maths']],
  ['everything, with no pragma to exclude', { exclPragma: [], pragma: ['ads'] }, ['film', 'maths', 'physics']],
  ['a whole board name, blanks aside', { board: [' cbse '] }, ['maths']],
  ['a board in one of two mediums', { board: ['CBSE'], medium: ['Urdu', 'Hindi'] }, ['maths']],
  ['a board of another medium', { board: ['CBSE'], medium: ['Urdu'] }, []],
  ['a name with signs that mean something to a query', { board: ['100%_state'] }, ['film']],
  ['such signs as plain signs', { board: ['%'] }, []],
  ['all lessons, those of books too', { resourcesOnly: true }, ['film', 'lesson']],
])('lists %s', async (_, request, expected) => {
  expect(await idsOf(request)).toEqual(expected);
});

it('orders by use, then by change, or as asked', async () => {
  await store(db, 'content_access', [use('asha', 'film', 5), use('ravi', 'physics', 9)]);
  expect(await inOrder({ uid: 'asha' })).toEqual(['film', 'physics', 'maths']);
  expect(await inOrder({})).toEqual(['physics', 'maths', 'film']);
  // What the compiler would refuse may still come from a caller that it doesn't see.
  const by = (sortAttribute: string, sortOrder: string) => [{ sortAttribute, sortOrder }] as DeviceSortCriteria[];
  expect(await inOrder({ sortCriteria: by('sizeOnDevice', 'asc') })).toEqual(['physics', 'film', 'maths']);
  expect(await inOrder({ sortCriteria: by('sizeOnDevice', 'asc, (SELECT 1)') })).toEqual(['maths', 'film', 'physics']);
  expect(await inOrder({ sortCriteria: by('constructor', 'asc') })).toHaveLength(3);
});

it('lists what a user opened, also online', async () => {
  const mark = (contentId: string, mimeType: string) =>
    markers.setContentMarker({
      ...{ uid: 'asha', contentId, marker: MarkerType.PREVIEWED, isMarked: true },
      data: JSON.stringify({ identifier: contentId, name: contentId, mimeType, contentType: 'Resource' }),
    });
  await mark('film', 'application/pdf');
  await mark('online', 'video/mp4');
  await mark('maths', MimeType.COLLECTION);
  await store(db, 'content_access', [
    ...[use('asha', 'film', 1), use('asha', 'online', 2), use('asha', 'maths', 3), use('asha', 'unmarked', 4)],
    use('ravi', 'film', 5),
  ]);
  expect(await inOrder({ uid: 'asha', recentlyViewed: true, limit: 20 })).toEqual(['online', 'film']);
  expect(await inOrder({ uid: 'asha', recentlyViewed: true, limit: 1 })).toEqual(['online']);
  expect(await inOrder({ uid: 'asha', recentlyViewed: true, localOnly: true, limit: 20 })).toEqual(['film']);
  expect(await inOrder({ recentlyViewed: true, limit: 20 })).toEqual([]);

  // For the reports: once for each use, and then as the markers know it.
  const played = await list.getContents({ resourcesOnly: true, uid: ['asha', 'ravi'] });
  expect(played.filter(({ identifier }) => identifier === 'film').map(({ lastUsedTime }) => lastUsedTime)).toEqual([
    ...[1, 5, 0],
  ]);
  expect(played.find(({ identifier }) => identifier === 'online')?.contentData.name).toBe('online');
});

it('attaches what the user did with the contents, at the cost of one read each', async () => {
  await store(db, 'feedback', [
    { identifier: 'maths', uid: 'asha', rating: '4', comments: 'good', createdAt: 1 },
    { identifier: 'maths', uid: 'ravi', rating: '1', comments: 'dull', createdAt: 2 },
  ]);
  const marker = { uid: 'asha', contentId: 'film', data: '', marker: MarkerType.BOOKMARKED, isMarked: true };
  const hierarchyInfo = [{ identifier: 'maths', contentType: 'textbook' }];
  await markers.setContentMarker({ ...marker, extraInfo: { hierarchyInfo } });
  const reads = vi.spyOn(db, 'read');
  const contents = await list.getContents({ attachContentAccess: true, attachFeedback: true });
  expect(reads).toHaveBeenCalledTimes(2);
  expect(Object.fromEntries(contents.map((content) => [content.identifier, content]))).toMatchObject({
    maths: { contentAccess: [{ contentId: 'maths' }], contentFeedback: [{ rating: 4 }], contentMarkers: [] },
    film: { contentFeedback: [], contentMarkers: [{ marker: 2, extraInfoMap: { hierarchyInfo } }] },
    physics: { contentAccess: [], contentFeedback: [], contentMarkers: [] },
  });
});

it('sets, renews and removes a marker', async () => {
  const marker = { uid: 'asha', contentId: 'film', data: '{"mimeType":"video/mp4"}', marker: MarkerType.PREVIEWED };
  const stored = () => db.read({ table: 'content_marker' });
  expect(await markers.setContentMarker({ ...marker, isMarked: false })).toBe(true);
  expect(await markers.setContentMarker({ ...marker, isMarked: true, extraInfo: { a: 1 } })).toBe(true);
  expect(await stored()).toMatchObject([{ mime_type: 'video/mp4', extra_info: '{"a":1}' }]);
  await markers.setContentMarker({ ...marker, isMarked: false });
  expect(await stored()).toEqual([]);
});
