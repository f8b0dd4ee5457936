import { strToU8, zipSync, type ZippableFile } from 'fflate';
import type { Json } from '../http';
import { collections, lessons, lessonsOf, type Lesson } from './library';
import { filesOf, KINDS, MADE, printOf, YOUTUBE } from './payloads';
import { pictures, records } from './records';

const built = new Map<string, Uint8Array>();

/**
 * The package of a lesson, textbook or course; undefined when there is none. As an outline it holds the pictures and
 * the metadata of all lessons, but not the lessons themselves.
 */
export function contentPackage(id: string, pkgVersion: number, isOutline: boolean): Uint8Array | undefined {
  const key = `${id} ${pkgVersion} ${isOutline}`;
  if (!built.has(key) && (collections.has(id) || lessons.has(id))) built.set(key, build(id, pkgVersion, isOutline));
  return built.get(key);
}

function build(id: string, pkgVersion: number, isOutline: boolean): Uint8Array {
  const collection = collections.get(id);
  const leaves = collection ? lessonsOf(collection) : [lessons.get(id)!];
  const entries: Record<string, ZippableFile> = {};
  /** Puts a file in the folder of its item and returns its path. */
  const add = (owner: string, name: string, bytes: Uint8Array): string => {
    const path = `${owner}/${name}`;
    entries[path] = [bytes, { level: 0 }];
    return path;
  };

  const items = [
    ...(collection ? [id, ...collection.units.map((unit) => unit.id)] : []),
    ...leaves.map((lesson) => lesson.id),
  ].map((identifier): Json => {
    const item: Json = { ...records.get(identifier)!, visibility: identifier === id ? 'Default' : 'Parent' };
    const picture = pictures.get(identifier);
    if (identifier === id) item['pkgVersion'] = pkgVersion;
    if (picture) item['appIcon'] = add(identifier, 'cover.svg', strToU8(picture));
    return item;
  });

  for (const lesson of leaves) {
    const item = items.find((each) => each['identifier'] === lesson.id)!;
    const artifact = artifactOf(lesson);
    const print = printOf(lesson);
    if (print) item['itemSetPreviewUrl'] = add(lesson.id, 'print.pdf', print);
    if (typeof artifact === 'string') item['artifactUrl'] = artifact;
    // What is attached is left for a download of its own.
    else if (isOutline)
      Object.assign(item, { contentDisposition: 'attachment', artifactUrl: `${lesson.id}/${artifact.name}` });
    else item['artifactUrl'] = add(lesson.id, artifact.name, artifact.bytes);
  }

  const manifest = {
    id: 'drovan.content.archive',
    ver: '1.1',
    ts: `${MADE}+00:00`,
    archive: { ttl: 24, count: items.length, items },
  };
  return zipSync({ 'manifest.json': strToU8(JSON.stringify(manifest)), ...entries }, { mtime: MADE });
}

/** What a package holds of a lesson: its one file, its folder as a zip, or the address of a film that lies elsewhere. */
export function artifactOf(lesson: Lesson): { name: string; bytes: Uint8Array } | string {
  if (lesson.kind === 'youtube') return YOUTUBE;
  const files = filesOf(lesson);
  const { file } = KINDS[lesson.kind];
  if (file) return { name: `${lesson.id}.${file}`, bytes: files[`${lesson.id}.${file}`] };
  return { name: `${lesson.id}.zip`, bytes: zipSync(files, { mtime: MADE }) };
}
