/*
 * Imports packages in which a book names something twice and compares the device with what a plain
 * package of the same book leaves there. `look` takes the picture of the device, and it has to
 * come out equal after the import, after a scan that starts from an empty table, and after an
 * export that is deleted and taken in again.
 */
import { files } from '@platform/files';
import { firstValueFrom } from 'rxjs';
import { beforeAll, beforeEach, expect, inject, test } from 'vitest';
import { createServices } from '../api/testing/scripted-platform';
import { type Content, type ContentData, MimeType } from '../content/types';
import { Device, lesson, packageOf, PARENT } from './testing';

let device: Device;
beforeAll(async () => {
  device = await Device.start(createServices(inject('platformUrl')).sdkConfig);
});
beforeEach(() => device.empty());

const LESSONS = ['sums', 'dice'];
const root: Partial<ContentData> = {
  ...{ identifier: 'maths', name: 'Maths', mimeType: MimeType.COLLECTION, contentType: 'TextBook', pkgVersion: 1 },
  ...{ childNodes: LESSONS, children: LESSONS.map((identifier, index) => ({ identifier, index })) },
};
const [sums, dice] = LESSONS.map((id) => lesson(id, 1, PARENT));
/**
 * It has the identifier of `sums` and is a part as well, so the entry that comes first is kept.
 * Were this one taken, the name would show as “Sums once more”.
 */
const odd = { ...sums.item, name: 'Sums once more', artifactUrl: 'nowhere.zip' };
const [first, second] = root.children!;

/** Lists keep the pictures of what was deleted. */
const leftBy = (tree: string[]) => tree.filter((path) => /^content\//.test(path) && !path.endsWith('cover.png'));

/** What the device knows of the book: its outline, what its folders say, and what is counted. */
async function look() {
  const { children } = await firstValueFrom(device.contents.getChildContents({ contentId: 'maths' }));
  const named = async (id: string) => {
    const { archive } = JSON.parse(await files.readAsText(`${device.home}content/${id}/manifest.json`));
    return archive.items.map((item: ContentData) => `${item.identifier}: ${item.name}`);
  };
  return {
    outline: children?.map((child: Content) => child.contentData.name),
    manifests: await Promise.all(['maths', ...LESSONS].map(named)),
    held: await device.summary('maths', ...LESSONS),
  };
}

test.each<[string, Partial<ContentData>[]]>([
  ['a lesson', [root, sums.item, dice.item, odd]],
  ['itself, as a chapter at its end', [root, sums.item, dice.item, { ...root, ...PARENT, name: 'Chapter' }]],
  ['itself, as a chapter at its beginning', [{ ...root, ...PARENT, name: 'Chapter' }, sums.item, dice.item, root]],
  ['a lesson in its list of children', [{ ...root, children: [first, second, first] }, sums.item, dice.item]],
])(
  'a book that names %s twice is on the device as any other, also after a scan and when it is passed on',
  async (_, items) => {
    const entries = { ...sums.entries, ...dice.entries };
    await device.import(packageOf([root, sums.item, dice.item], entries));
    const sound = await look();
    // Without this the second import would meet the book of the first one, and its outcome would
    // prove nothing.
    await device.empty();

    const twice = packageOf(items, entries);
    expect(await device.preview(twice)).toEqual({ changed: [], deleted: [] });
    expect(await device.import(twice)).toEqual([]);
    expect(await look()).toEqual(sound);

    // Only the rows go. The folders stay, and the scan has to bring the rows back from them.
    await device.db.execute('DELETE FROM content');
    await firstValueFrom(device.storage.scanStorage());
    expect(await look()).toEqual(sound);

    const request = { contentIds: ['maths'], destinationFolder: device.home };
    const { exportedFilePath } = await firstValueFrom(device.contents.exportContent(request));
    const passedOn = await files.readAsBytes(exportedFilePath);
    // The bytes are in memory by now, so deleting the book can't touch what is imported next.
    await device.delete('maths');
    expect(leftBy(await device.tree())).toEqual([]);
    expect(await device.import(passedOn)).toEqual([]);
    expect(await look()).toEqual(sound);
  },
);
