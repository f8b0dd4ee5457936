/*
 * Answers reads, hierarchies and searches of content, and serves packages, pictures and the single
 * files of lessons. Trees and search hits are both built from the same read of a record, so a
 * version or batch that the settings give to a device shows alike in all three. The routes turn an
 * absent record into a refusal and an absent file into a bare 404.
 */
import { originalOf } from '../accounts';
import { batchRecord } from '../content/batches';
import { collections, forMeasuring, lessons, type Batch, type Lesson } from '../content/library';
import { artifactOf, contentPackage } from '../content/packages';
import { filesOf, filmName, printOf, storedFile } from '../content/payloads';
import { LOGO } from '../content/pictures';
import { ownerOf, pictures, published, recordIn, records } from '../content/records';
import { search, type Found } from '../content/search';
import { choiceOfHeights, playlist } from '../content/streaming';
import { REFERENCE_BOOK } from '../data/water-book';
import { BrokenReply, FileReply, Refusal, Reply, type Call, type Json, type Route } from '../http';

/** What the test controls may change of the content. */
export interface ContentSettings {
  /** The most hits that a search of this device answers at once. */
  largestPage(device: string): number;
  /** The version in which this device finds an item. */
  version(device: string, id: string): number | undefined;
  /** The batches of all courses, as this device finds them. */
  batches(device: string): Batch[];
}

export class Content {
  constructor(private readonly settings: ContentSettings) {}

  batches({ device }: Call): Batch[] {
    return this.settings.batches(device);
  }

  /** The record as clients read it. */
  read(id: string, call: Call): Json | undefined {
    const { device, origin, now } = call;
    // The version is looked up under the owner's id, which may differ from the id that was asked
    // for. Without a setting for this device it is 1.
    const pkgVersion = this.settings.version(device, ownerOf(id)) ?? 1;
    const record = recordIn(pkgVersion, id);
    if (!record) return undefined;
    const own = this.batches(call)
      .filter((batch) => batch.courseId === id)
      .map((batch) => batchRecord(batch, now));
    // Without batches the spread gets 0 and adds nothing, so the field is absent rather than an
    // empty list.
    return published({ ...record, pkgVersion, ...(own.length && { batches: own }) }, origin);
  }

  /** Finds what is live and stands on its own, unless the request says otherwise. */
  search(request: Json, call: Call): Found {
    // A copy, because the next line replaces `createdBy` and the caller's request has to stay as
    // it came.
    const filters: Json = { ...request['filters'] };
    if (filters['createdBy']) filters['createdBy'] = [filters['createdBy']].flat().map(originalOf);
    // The mere presence of either key counts. Such a search drops the default on visibility but
    // keeps the one on status.
    const isNamed = 'identifier' in filters || 'zorvcodes' in filters;
    const defaults = { status: ['Live'], ...(!isNamed && { visibility: ['Default'] }) };
    // Without an identifier the set holds only undefined, which equals no id, so all content for
    // measuring is then left out.
    const named = new Set([filters['identifier']].flat());
    // The reference book comes first, and the set keeps it from being listed twice if the records
    // hold it too.
    const all = [...new Set([REFERENCE_BOOK, ...records.keys()])]
      .filter((id) => named.has(id) || !forMeasuring.has(ownerOf(id)))
      .filter((id) => isFindable(lessons.get(id), isNamed))
      .map((id) => this.read(id, call)!);
    // The publisher, when asked for, comes in addition to the named fields.
    const fields = [request['fields'] ?? []].flat();
    // `flat` has made a new list, so the push doesn't touch the request. A search that names no
    // fields keeps its empty list.
    if (fields.length && call.url.searchParams.has('orgdetails')) fields.push('orgDetails');
    // The request's own filters come last and win: a `status` of Draft replaces Live instead of
    // joining it.
    const complete = { ...request, filters: { ...defaults, ...filters }, fields };
    return search(all, complete, this.settings.largestPage(call.device));
  }

  /** The record with the records of all that it holds. */
  tree(id: string, call: Call): Json | undefined {
    // Goes down until a record has no children, so a collection must not contain itself at any
    // depth. `index` and `parent` are set after the child's own fields, because they depend on the
    // place where the child is listed.
    const record = this.read(id, call);
    const children = record?.['children'] as Json[] | undefined;
    return children
      ? {
          ...record,
          children: children.map((child) => ({
            ...this.tree(child['identifier'], call),
            index: child['index'],
            parent: id,
          })),
        }
      : record;
  }
}

/**
 * Ids without a lesson, such as those of collections, pass. An unsearchable lesson stays out even
 * when it is named, whereas a hidden one, or one with `since`, turns up once the search names
 * identifiers or codes.
 */
function isFindable(lesson: Lesson | undefined, isNamed: boolean): boolean {
  if (lesson?.isUnsearchable) return false;
  return isNamed || !(lesson?.isHidden || lesson?.since);
}

/** The playlists of a film, and its lesser heights. */
function streamFile(lesson: Lesson, path: string): Uint8Array | undefined {
  const { id, heights } = lesson;
  // A film without heights has a single playlist. Undefined for any other path sends the caller on
  // to the stored files, where the film itself is found.
  if (!heights)
    return path === `${id}.m3u8` ? Buffer.from(playlist(filesOf(lesson)[`${id}.mp4`], `${id}.mp4`)) : undefined;
  // Each height gets two addresses: for 360 these are `360.m3u8` for its playlist and the film's
  // own name for the bytes. The playlist under the lesson's id only offers the choice between
  // them.
  const variants = heights.map((height) => {
    const name = `${filmName(lesson, height)}.mp4`;
    return { height, name, film: storedFile(name), address: `${height}.m3u8` };
  });
  if (path === `${id}.m3u8`) return Buffer.from(choiceOfHeights(variants));
  const listed = variants.find(({ address }) => address === path);
  return listed ? Buffer.from(playlist(listed.film, listed.name)) : variants.find(({ name }) => name === path)?.film;
}

const TYPES: Record<string, string> = {
  css: 'text/css; charset=utf-8',
  doc: 'application/msword',
  epub: 'application/epub+zip',
  html: 'text/html; charset=utf-8',
  js: 'text/javascript; charset=utf-8',
  json: 'application/json; charset=utf-8',
  m3u8: 'application/vnd.apple.mpegurl',
  mp3: 'audio/mpeg',
  mp4: 'video/mp4',
  pdf: 'application/pdf',
  png: 'image/png',
  svg: 'image/svg+xml',
  vkml: 'application/xml; charset=utf-8',
  webm: 'video/webm',
  zip: 'application/zip',
};
/** Pages of lessons run apart from ours: what the app keeps in the browser is not for them. */
const SANDBOX = { 'Content-Security-Policy': 'sandbox allow-scripts' };
/**
 * The ending after the last dot decides the type, and an unknown ending is sent as plain bytes.
 */
const file = (bytes: Uint8Array, name: string) =>
  new FileReply(
    bytes,
    TYPES[name.split('.').pop()!] ?? 'application/octet-stream',
    name.endsWith('.html') ? SANDBOX : {},
  );
const missing = () => new Refusal(404, 'CONTENT_NOT_FOUND', 'There is no such content.');

export const contentRoutes = (content: Content): Route[] => [
  [
    'GET /api/content/v1/read/:id',
    'api',
    (call) => {
      const record = content.read(call.params['id'], call);
      if (!record) throw missing();
      return { content: record };
    },
  ],
  [
    'GET /api/course/v1/hierarchy/:id',
    'api',
    (call) => {
      const { id } = call.params;
      // A lesson has a record but no hierarchy, so its id is refused here although a read would
      // find it.
      if (!collections.has(id)) throw missing();
      return { content: content.tree(id, call) };
    },
  ],
  ['POST /api/content/v1/search', 'api', (call) => content.search(call.request, call)],

  [
    'GET /packages/:id/:version/:name',
    'open',
    ({ params: { id, version, name }, origin }) => {
      const isOutline = name === `${id}-outline.vkar`;
      const variant = { pkgVersion: Number(version), isOutline, origin };
      // Only the two known names lead to a package; any other name ends in a 404 without one being
      // built.
      const bytes = isOutline || name === `${id}.vkar` ? contentPackage(id, variant) : undefined;
      if (!bytes) return new Reply(404);
      if (lessons.get(id)?.breaksOff) return new BrokenReply(Buffer.from(bytes));
      return new FileReply(bytes, 'application/vkar');
    },
  ],
  [
    'GET /pictures/:name',
    'open',
    ({ params: { name } }) => {
      const picture = name === 'logo.svg' ? LOGO : pictures.get(name.replace(/\.svg$/, ''));
      return picture ? file(Buffer.from(picture), name) : new Reply(404);
    },
  ],
  // The files of a lesson for those who play it without a download.
  [
    'GET /content-files/:id/:path*',
    'open',
    ({ params: { id, path } }) => {
      const lesson = lessons.get(id);
      if (!lesson || lesson.hasLostFile) return new Reply(404);
      // The order matters: stream addresses are tried first, then the print version or the stored
      // files, and the artifact only when none of these gave bytes.
      const streamed = lesson.kind === 'mp4' ? streamFile(lesson, path) : undefined;
      const bytes = streamed ?? (path === 'print.pdf' ? printOf(lesson) : filesOf(lesson)[path]);
      if (bytes) return file(bytes, path);
      const artifact = artifactOf(lesson);
      return artifact?.name === path ? file(artifact.bytes, path) : new Reply(404);
    },
  ],
];
