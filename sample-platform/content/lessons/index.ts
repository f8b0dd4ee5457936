import { hostile, withLostFiles, withoutStart } from './broken';
import { drops } from './drops';
import { journey } from './journey';
import { ladoos } from './ladoos';
import { leaves } from './leaves';
import type { WrittenLesson } from './parts';
import { plants } from './plants';
import { sayAloud } from './say-aloud';
import { seed } from './seed';
import { shapes } from './shapes';
import { weather } from './weather';

/** By their identifier. Between them the first six use every element and every command of the lessons' language. */
export const WRITTEN_LESSONS: Record<string, WrittenLesson> = {
  'seed-story': seed,
  'ladoo-box': ladoos,
  'shapes-around': shapes,
  'plant-gifts': plants,
  'water-journey': journey,
  'say-aloud': sayAloud,
  'every-drop': drops,
  'sun-and-rain': weather,
  'leaf-quiz': leaves,
  'hostile-lesson': hostile,
  'lost-media': withLostFiles,
  'no-start': withoutStart,
};

/** The folder, among the stored files, of the media that they share. */
export const MEDIA_FOLDER = 'lesson-media';

const mediaRecords = ({ theme }: WrittenLesson): { src: string }[] => theme['manifest'].media;

/** The folders of the plugins that a lesson brings. */
export const pluginFoldersOf = (lesson: WrittenLesson): string[] =>
  mediaRecords(lesson).flatMap(({ src }) => /^content-plugins\/[^/]+/.exec(src) ?? []);

/** The names of the files that a lesson has under "assets/". */
export const mediaOf = (lesson: WrittenLesson): string[] =>
  mediaRecords(lesson)
    .flatMap(({ src }) => /^assets\/(.+)/.exec(src)?.[1] ?? [])
    .filter((name) => !lesson.lost?.includes(name));
