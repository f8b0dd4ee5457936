import { readRecords } from '../content/read-record';
import type { PageAssemble } from './types';

/** A page as the platform has put it together, or a partner in its name. Without a list of sections it is none. */
export function readPage(written: PageAssemble): PageAssemble {
  const sections = written.sections.map((section) => ({
    ...section,
    contents: readRecords(section.contents),
    collections: readRecords(section.collections),
  }));
  return { ...written, sections };
}
