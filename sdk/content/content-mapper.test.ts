import { expect, it, test } from 'vitest';
import { ContentMapper } from './content-mapper';
import { contentRow } from './testing';
import { State } from './values';

const server = { identifier: 'lesson', name: 'New name', mimeType: 'application/pdf', pkgVersion: 2, size: 500 };
const stored = contentRow(
  { identifier: 'lesson', name: 'Old name' },
  { server_data: JSON.stringify({ ...server, previewUrl: 'https://platform.example/lesson' }) },
);

it('plays what is on the device, completed by what only the server knows', () => {
  expect(ContentMapper.mapContentDBEntryToContent(stored)).toMatchObject({
    contentData: { name: 'Old name', pkgVersion: 1, size: 500, previewUrl: 'https://platform.example/lesson' },
    contentType: 'resource',
    basePath: '/device/internal/files/content/lesson/',
    isAvailableLocally: true,
    isUpdateAvailable: true,
    sizeOnDevice: 500,
    lastUsedTime: 0,
    lastUpdatedTime: Date.parse(stored.local_last_updated_on!),
  });
});

it('shows the latest metadata of a content whose files are gone', () => {
  const spine = { ...stored, content_state: State.ONLY_SPINE };
  expect(ContentMapper.mapContentDBEntryToContent(spine)).toMatchObject({
    contentData: { name: 'New name', pkgVersion: 2 },
    isAvailableLocally: false,
  });
});

it('knows a content that was opened online from its marker', () => {
  const row = { identifier: null, epoch_timestamp: 5, data: JSON.stringify({ ...server, contentType: 'Resource' }) };
  expect(ContentMapper.mapContentDBEntryToContent(row)).toMatchObject({
    identifier: 'lesson',
    mimeType: 'application/pdf',
    contentType: 'resource',
    basePath: '',
    isAvailableLocally: false,
    referenceCount: 0,
    lastUsedTime: 5,
  });
});

test.each([
  ['{"author":"Meera"}', { author: 'Meera' }],
  ['no JSON', undefined],
])('an origin written as the text %s is read', (text, originData) => {
  const data = { ...server, originData: text as never };
  expect(ContentMapper.mapServerResponseToContent(data).contentData.originData).toEqual(originData);
  const row = contentRow(data);
  expect(ContentMapper.mapContentDBEntryToContent(row).contentData.originData).toEqual(originData);
});

it('answers addresses that a web page can load', () => {
  const basePathOf = (row: object) => ContentMapper.mapContentDBEntryToContent(row, true).basePath;
  expect(basePathOf(stored)).toBe('/_app_file_/device/internal/files/content/lesson/');
  expect(basePathOf({ ...stored, path: '' })).toBe('');
});
