import { hostile, withLostFiles, withoutStart } from './broken';
import { journey } from './journey';
import { ladoos } from './ladoos';
import { leaves } from './leaves';
import type { WrittenLesson } from './parts';
import { plants } from './plants';
import { sayAloud } from './say-aloud';
import { seed } from './seed';
import { shapes } from './shapes';

/** By their identifier. Between them the first six use every element and every command of the lessons' language. */
export const WRITTEN_LESSONS: Record<string, WrittenLesson> = {
  'seed-story': seed,
  'ladoo-box': ladoos,
  'shapes-around': shapes,
  'plant-gifts': plants,
  'water-journey': journey,
  'say-aloud': sayAloud,
  'leaf-quiz': leaves,
  'hostile-lesson': hostile,
  'lost-media': withLostFiles,
  'no-start': withoutStart,
};

/** The folder, among the stored files, of the media that they share. */
export const MEDIA_FOLDER = 'lesson-media';

/** The names of the files that a lesson has under "assets/". */
export const mediaOf = ({ theme, lost }: WrittenLesson): string[] =>
  (theme['manifest'].media as { src: string }[])
    .flatMap(({ src }) => /^assets\/(.+)/.exec(src)?.[1] ?? [])
    .filter((name) => !lost?.includes(name));
