/*
 * Walks through the path of a learner against a started SDK and the platform at the injected
 * address. Each step feeds the next: the search yields the book, its outline on the server yields
 * the lessons, and the import puts both on the device. From there the local tree, the steps
 * between lessons and the player's configuration are read, down to the bytes of the file to be
 * played.
 */
import { fileAddress, files } from '@platform/files';
import { deviceFile } from '@platform/sw/device-files';
import { firstValueFrom } from 'rxjs';
import { expect, inject, test, vi } from 'vitest';
import { EventNamespace } from '../events/types';
import { startSdk } from '../testing/start-sdk';
import {
  type Content,
  type ContentHierarchyNode,
  type ContentImportedEvent,
  type ContentImportProgressEvent,
  ContentImportStatus,
  MimeType,
  SearchType,
} from './types';

/**
 * Goes depth first, so the lessons come in reading order. A collection adds nothing of its own,
 * and an empty one yields no lessons.
 */
const lessonsOf = ({ identifier, mimeType, children = [] }: ContentHierarchyNode | Content): string[] =>
  mimeType === MimeType.COLLECTION ? children.flatMap(lessonsOf) : [identifier];

test('a learner finds a textbook, downloads it and plays it lesson by lesson', { timeout: 60_000 }, async () => {
  const { contentService, eventsBusService, playerService } = await startSdk(inject('platformUrl'));
  const events: string[] = [];
  // Subscribed before the import is ordered, so that no event is missed.
  eventsBusService
    .events<ContentImportedEvent | ContentImportProgressEvent>(EventNamespace.CONTENT)
    .subscribe(({ type, payload }) => {
      // The source path is left out, as the texts are compared with fixed ones. The other values
      // are joined by commas, as in "IMPORT_PROGRESS 0,5".
      const told = Object.entries(payload!).filter(([name, value]) => name !== 'sourceFilePath' && value !== undefined);
      events.push(`${type} ${told.map(([, value]) => value)}`);
    });

  const criteria = { searchType: SearchType.SEARCH, query: 'गणित: कक्षा 8', contentTypes: ['TextBook'] };
  const [{ identifier: book }] = (await firstValueFrom(contentService.searchContent(criteria))).contentDataList;
  const lessons = lessonsOf(await firstValueFrom(contentService.getContentHeirarchy({ contentId: book })));
  expect(lessons).toEqual(['parimey', 'madhya']);

  const { nativeURL } = await files.getDirectory(files.externalDataDirectory, crypto.randomUUID(), { create: true });
  const entryOf = (contentId: string) => ({
    ...{ contentId, isChildContent: contentId !== book, destinationFolder: nativeURL },
  });
  // The book goes last on purpose, to show that the order of the imports doesn't follow the order
  // of the request.
  const contentImportArray = [...lessons, book].map(entryOf);
  const order = { contentImportArray, contentStatusArray: ['Live'] };
  expect(await firstValueFrom(contentService.importContent(order))).toEqual(
    [...lessons, book].map((identifier) => ({ identifier, status: ContentImportStatus.ENQUEUED_FOR_DOWNLOAD })),
  );
  // The book's outline comes first, though it was ordered last.
  const importOf = (id: string, items: number) => [
    ...[`IMPORT_PROGRESS 0,${items}`, `IMPORT_PROGRESS ${items},${items}`],
    ...[`CONTENT_EXTRACT_COMPLETED ${id}`, `IMPORT_COMPLETED ${id}`],
  ];
  const expected = [...importOf(book, 5), ...lessons.flatMap((id) => importOf(id, 1))];
  // Events are only ever appended, so one in the wrong place can't be made good and the wait runs
  // out. Its 50 seconds stay below the 60 of the whole test.
  await vi.waitFor(() => expect(events).toEqual(expected), 50_000);

  const tree = await firstValueFrom(contentService.getChildContents({ contentId: book }));
  expect(lessonsOf(tree)).toEqual(lessons);
  // The first lesson of the first chapter, which is parimey. Its `hierarchyInfo` tells
  // `nextContent` in which book to look.
  const first = tree.children![0].children![0];
  const second = (await firstValueFrom(contentService.nextContent(first.hierarchyInfo!, 'parimey')))!;
  expect(second).toMatchObject({ identifier: 'madhya', isAvailableLocally: true });
  // Nothing follows the last lesson: the answer is undefined and not an error.
  expect(await firstValueFrom(contentService.nextContent(second.hierarchyInfo!, 'madhya'))).toBeUndefined();
  const before = await firstValueFrom(contentService.prevContent(second.hierarchyInfo!, 'madhya'));
  expect(before?.identifier).toBe('parimey');

  const { metadata, context } = await firstValueFrom(playerService.getPlayerConfig(second, {}));
  // The lesson is played as part of the book, so the rollup has to name the book first and then
  // the unit below it.
  expect(context.objectRollup).toMatchObject({ l1: book, l2: `${book}-2` });
  const address = fileAddress(`${metadata.basePath}/${metadata.contentData.artifactUrl}`);
  expect(address).toMatch(/^\/_app_file_\/device\/.*\/madhya\.pdf$/);
  // The handler is called directly with the address that the player would load. A PDF file starts
  // with %PDF, so this shows that the file itself arrives.
  expect(await (await deviceFile(new Request(address))).text()).toMatch(/^%PDF/);
});
