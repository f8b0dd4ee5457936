import { strToU8, zipSync, type ZippableFile } from 'fflate';
import type { Json } from '../http';
import { collections, editionOf, lessons, lessonsOf, unitsOf, type Lesson } from './library';
import { filesOf, KINDS, linkOf, MADE, printOf } from './payloads';
import { pictures, published, recordIn } from './records';

interface Variant {
  pkgVersion: number;
  isOutline: boolean;
  /** The address of this server. */
  origin: string;
}

const built = new Map<string, Uint8Array>();

/**
 * The package of a lesson, textbook or course; undefined when there is none. As an outline it holds the pictures and
 * the metadata of all lessons, but not the lessons themselves.
 */
export function contentPackage(id: string, variant: Variant): Uint8Array | undefined {
  const key = JSON.stringify([id, variant]);
  if (!built.has(key) && (collections.has(id) || lessons.has(id))) built.set(key, build(id, variant));
  return built.get(key);
}

function build(id: string, { pkgVersion, isOutline, origin }: Variant): Uint8Array {
  const collection = collections.has(id) ? editionOf(collections.get(id)!, pkgVersion) : undefined;
  const leaves = collection ? lessonsOf(collection) : [lessons.get(id)!];
  const entries: Record<string, ZippableFile> = {};
  /** Puts a file in the folder of its item and returns its path. */
  const add = (owner: string, name: string, bytes: Uint8Array): string => {
    const path = `${owner}/${name}`;
    entries[path] = [bytes, { level: 0 }];
    return path;
  };

  const items = [
    ...(collection ? [id, ...unitsOf(collection).map((unit) => unit.id)] : []),
    ...leaves.map((lesson) => lesson.id),
  ].map((identifier): Json => {
    const item: Json = { ...recordIn(pkgVersion, identifier), visibility: identifier === id ? 'Default' : 'Parent' };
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
    // What is attached is left for a download of its own. A link would else count as being on the device.
    if (isOutline) item['contentDisposition'] = 'attachment';
    // The lessons of a stored outline play online as those of the server's tree do.
    if (isOutline) item['streamingUrl'] = published(item, origin)['streamingUrl'];
    if (!artifact) item['artifactUrl'] = linkOf(lesson.kind, origin);
    else if (isOutline || lesson.hasLostFile) item['artifactUrl'] = `${lesson.id}/${artifact.name}`;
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

/** What a package holds of a lesson: its one file, or its folder as a zip; nothing of a link. */
export function artifactOf(lesson: Lesson): { name: string; bytes: Uint8Array } | undefined {
  if (lesson.kind === 'youtube' || lesson.kind === 'link') return undefined;
  const files = filesOf(lesson);
  const { file } = KINDS[lesson.kind];
  if (file) return { name: `${lesson.id}.${file}`, bytes: files[`${lesson.id}.${file}`] };
  return { name: `${lesson.id}.zip`, bytes: zipSync(files, { mtime: MADE }) };
}
