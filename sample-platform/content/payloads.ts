/*
 * Turns a lesson into its files, as a map from path to bytes. filesOf is the way in: it looks in
 * the cache, then for a writer registered under the lesson's id, and otherwise falls back to make,
 * which chooses by kind. The bytes are read from the stored folder or generated here as pages,
 * JSON, XML, rich text or books. packages.ts zips the result and records.ts adds up its size, so
 * file names have to agree with the endings in KINDS.
 */
import { readdirSync, readFileSync, statSync } from 'node:fs';
import { join, sep } from 'node:path';
import { strToU8 } from 'fflate';
import { STORY } from '../data/water-story';
import type { Json } from '../http';
import { escapeHtml } from '../pages';
import { epub, type Book } from './epub';
import type { Kind, Lesson, Question } from './library';
import { document as lessonDocument, toXml } from './lesson-document';
import { MEDIA_FOLDER, mediaOf, pluginFoldersOf, WRITTEN_LESSONS } from './lessons';
import { lessonScene } from './pictures';
import { playlist } from './streaming';
import { waterScene } from './water-scene';

/**
 * Keys are relative paths with forward slashes, since they become entry names when the map is
 * zipped.
 */
export type Files = Record<string, Uint8Array>;

/**
 * The three type strings are copied into the lesson's record, while the ending decides how the
 * lesson is named, addressed and packed.
 */
interface KindOfLesson {
  mimeType: string;
  contentType: string;
  resourceType: string;
  /** The ending of its one file; without one a lesson is a folder of files. */
  file?: string;
}

/**
 * The kinds youtube and link have no ending either, although they are no folders, so callers sort
 * these two out before they take a missing ending for a folder. The MIME type does not tell play
 * from quiz, as both share one.
 */
export const KINDS: Record<Kind, KindOfLesson> = {
  pdf: { mimeType: 'application/pdf', contentType: 'Worksheet', resourceType: 'Worksheet', file: 'pdf' },
  epub: { mimeType: 'application/epub', contentType: 'Story', resourceType: 'Story', file: 'epub' },
  mp4: { mimeType: 'video/mp4', contentType: 'ExplanationResource', resourceType: 'Video', file: 'mp4' },
  webm: { mimeType: 'video/webm', contentType: 'ExplanationResource', resourceType: 'Video', file: 'webm' },
  youtube: { mimeType: 'video/x-youtube', contentType: 'Resource', resourceType: 'Video' },
  link: { mimeType: 'text/x-url', contentType: 'Resource', resourceType: 'Other' },
  doc: { mimeType: 'application/msword', contentType: 'LessonPlan', resourceType: 'Teach', file: 'doc' },
  web: {
    mimeType: 'application/vnd.drovan.html-archive',
    contentType: 'ExperientialResource',
    resourceType: 'Activity',
  },
  h5p: { mimeType: 'application/vnd.drovan.h5p-archive', contentType: 'Game', resourceType: 'Game' },
  play: { mimeType: 'application/vnd.drovan.vkml-archive', contentType: 'Resource', resourceType: 'Lesson' },
  quiz: {
    mimeType: 'application/vnd.drovan.vkml-archive',
    contentType: 'PracticeQuestionSet',
    resourceType: 'Practice',
  },
};

/** Where a lesson leads that is only a link. `origin`: the address of this server. */
export function linkOf(kind: Kind, origin: string): string | undefined {
  // Kinds with files of their own give undefined, which lets a caller fall back to a file address
  // with the ?? operator.
  if (kind === 'youtube') return 'https://www.youtube.com/watch?v=aqz-KE-bpKQ';
  return kind === 'link' ? `${origin}/weather/rainfall.html` : undefined;
}

/** Worksheets and films are made by make/files.ts and kept. The folder is found from the project's root. */
const STORED = join(process.cwd(), 'sample-platform/files');
/**
 * Reads synchronously and throws when the file is missing. Nothing is cached at this level;
 * filesOf does that for whole lessons.
 */
export const storedFile = (name: string): Uint8Array => readFileSync(join(STORED, name));

function storedFolder(name: string): Files {
  // Sorting makes the order of the keys, and so of the zip entries, independent of the file
  // system. The recursive listing names folders too, which the next step drops because they can't
  // be read as files.
  const paths = readdirSync(join(STORED, name), { recursive: true, encoding: 'utf8' }).sort();
  const files = paths.filter((path) => statSync(join(STORED, name, path)).isFile());
  return Object.fromEntries(files.map((path) => [path.replaceAll(sep, '/'), storedFile(join(name, path))]));
}

/**
 * In JSON the theme sits under a key of that name; for XML the name is handed to toXml beside the
 * data.
 */
const lessonFile = (format: 'vkml' | 'json', theme: Json): Files => ({
  [`index.${format}`]: strToU8(format === 'json' ? JSON.stringify({ theme }) : toXml('theme', theme)),
});

/**
 * The order of the steps counts: the media have to be in the map before the playlists are written,
 * and a later file replaces an earlier one with the same path.
 */
function writtenFiles({ id }: Lesson): Files {
  const lesson = WRITTEN_LESSONS[id];
  const files = lessonFile(lesson.format, lesson.theme);
  for (const [path, data] of Object.entries(lesson.data ?? {})) files[path] = strToU8(JSON.stringify(data));
  for (const name of mediaOf(lesson)) files[`assets/${name}`] = storedFile(join(MEDIA_FOLDER, name));
  for (const folder of pluginFoldersOf(lesson))
    for (const [path, bytes] of Object.entries(storedFolder(folder))) files[`${folder}/${path}`] = bytes;
  // A film named tide needs assets/tide.mp4 in the map already, because its playlist is computed
  // from those bytes. The playlist lands beside it as assets/tide.m3u8 and names the film by a
  // relative path.
  for (const film of lesson.streamed ?? [])
    files[`assets/${film}.m3u8`] = strToU8(playlist(files[`assets/${film}.mp4`], `${film}.mp4`));
  return files;
}

/** Lessons whose files are written for them alone. All others are made from their line in the outline. */
const OWN_FILES: Record<string, (lesson: Lesson) => Files> = {
  ...Object.fromEntries(Object.keys(WRITTEN_LESSONS).map((id) => [id, writtenFiles])),
  'rain-gauge': ({ id }) => ({ ...storedFolder(id), 'film.webm': storedFile('shadows.webm') }),
  'water-states': ({ id }) => storedFolder(id),
  'drop-story': (lesson) => {
    // Blank lines part the chapters, and the first line of each is its title. "Rain\nIt falls.\nIt
    // runs." becomes the title Rain with two paragraphs. Trimming keeps a line break at the start
    // of the text from giving an empty first title.
    const chapters = STORY.trim()
      .split('\n\n')
      .map((chapter) => chapter.split('\n'))
      .map(([title, ...paragraphs]) => ({ title, paragraphs }));
    return book(lesson, waterScene(46), chapters);
  },
};

/**
 * Entries stay as long as the process runs, so a changed file on disk shows only after a restart.
 */
const made = new Map<string, Files>();

/** The files of a lesson, by their path in its folder. */
export function filesOf(lesson: Lesson): Files {
  let files = made.get(lesson.id);
  // A writer for the id goes before the kind. The empty map of a link is truthy and so is cached
  // like the others. Callers share the returned object and must not change it.
  if (!files) made.set(lesson.id, (files = (OWN_FILES[lesson.id] ?? make)(lesson)));
  return files;
}

/** The name, without its ending, of a film in one of its heights. */
export const filmName = ({ id, heights = [] }: Lesson, height: number): string =>
  height === heights.at(-1) ? id : `${id}-${height}`;

/** The sheet on which a practice can be printed. */
export const printOf = ({ id, kind }: Pick<Lesson, 'id' | 'kind'>): Uint8Array | undefined =>
  kind === 'quiz' ? storedFile(`${id}.pdf`) : undefined;

function make(lesson: Lesson): Files {
  const { id, kind } = lesson;
  const picture = strToU8(lessonScene(lesson));
  switch (kind) {
    case 'pdf':
    case 'mp4':
    case 'webm':
      // A lesson whose file is lost keeps the usual name with zero bytes, so nothing is read from
      // disk and its size counts as 0.
      return { [`${id}.${kind}`]: lesson.hasLostFile ? new Uint8Array() : storedFile(`${id}.${kind}`) };
    case 'epub':
      return book(lesson, lessonScene(lesson), [
        { title: lesson.title, paragraphs: [...sentencesOf(lesson), lesson.question] },
      ]);
    // Word reads rich text under its own ending.
    case 'doc':
      return { [`${id}.doc`]: strToU8(`{\\rtf1\\ansi{\\b ${lesson.title}}\\par ${lesson.text}\\par}`) };
    case 'link':
    case 'youtube':
      // With no files the size in the record adds up to 0.
      return {};
    case 'web':
      // JSON is also a valid script expression, so the task can stand in the page itself.
      return { 'index.html': strToU8(activity(lesson, JSON.stringify(task(lesson)))), 'picture.svg': picture };
    case 'h5p':
      // Here the page loads its task from a file instead. The await outside a function works
      // because the script is a module.
      return {
        'index.html': strToU8(activity(lesson, "await (await fetch('content/content.json')).json()")),
        'h5p.json': strToU8(
          JSON.stringify({
            title: lesson.title,
            language: LANGUAGES[lesson.medium],
            mainLibrary: 'Quorvel.Choice',
            embedTypes: ['iframe'],
            license: 'CC BY',
          }),
        ),
        'content/content.json': strToU8(JSON.stringify(task(lesson))),
        'picture.svg': picture,
      };
    case 'play':
      return { ...lessonFile('vkml', lessonDocument(lesson, [lesson])), 'assets/picture.svg': picture };
    case 'quiz':
      // A quiz asks the lesson's own question and the further ones, whereas a play lesson above
      // asks only its own.
      return { ...lessonFile('json', lessonDocument(lesson, questionsFor(lesson))), 'assets/picture.svg': picture };
  }
}

/**
 * The lesson itself counts as the first question, so three further ones make four.
 */
export const questionsFor = (lesson: Lesson): Question[] => [lesson, ...lesson.further];

/**
 * The lookbehind leaves the closing mark on its sentence, and the space is needed for a split: "It
 * fell 3.5 cm. Then it stopped." gives two parts, not three.
 */
export const sentencesOf = ({ text }: Lesson): string[] => text.split(/(?<=[.!?।۔])\s+/);

export const LANGUAGES: Record<string, string> = { english: 'en', hindi: 'hi', urdu: 'ur' };
const direction = ({ medium }: Lesson) => (medium === 'urdu' ? 'rtl' : 'ltr');

/**
 * A medium needs a line here as well as in LANGUAGES, because task unpacks the pair and would
 * throw without one.
 */
const REPLIES: Record<string, [right: string, wrong: string]> = {
  english: ['Right!', 'Try again'],
  hindi: ['सही जवाब!', 'फिर से कोशिश करो'],
  urdu: ['صحیح جواب!', 'پھر کوشش کریں'],
};

/** What an activity page needs to ask its question. */
function task({ question, answers, medium }: Lesson) {
  const [right, wrong] = REPLIES[medium];
  // The first of the answers is the right one; the page relies on that order.
  return { question, answers, right, wrong };
}

/** A page that tells something and asks about it. `source` is the script's expression for its task. */
function activity(lesson: Lesson, source: string): string {
  // Title and text are escaped as they go into markup, while question and answers are set as
  // textContent. Buttons are sorted by their text, so the place gives no hint: Vapour, Ice, Steam
  // appear as Ice, Steam, Vapour, and a click is compared with the unsorted first answer. The
  // script reaches the elements through their ids.
  return `<!doctype html>
<html lang="${LANGUAGES[lesson.medium]}" dir="${direction(lesson)}">
<meta charset="utf-8"><meta name="viewport" content="width=device-width, initial-scale=1">
<title>${escapeHtml(lesson.title)}</title>
<style>
  body { margin: 0; padding: 1rem; font: 1.15rem/1.6 system-ui, sans-serif; text-align: center; color: #1c2733; background: #f4f7fb; }
  img { width: min(45vw, 40vh); border-radius: 50%; }
  h1 { margin: .5rem 0; font-size: 1.5rem; }
  p { max-width: 36rem; margin: .75rem auto; }
  button { display: block; width: min(100%, 24rem); margin: .6rem auto; padding: .8rem; border: 2px solid #0b63c5; border-radius: .7rem; font: inherit; color: #0b63c5; background: #fff; }
  button.right { color: #fff; border-color: #17754c; background: #17754c; }
  button.wrong { color: #8c1d18; border-color: #8c1d18; }
</style>
<img src="picture.svg" alt=""><h1>${escapeHtml(lesson.title)}</h1><p>${escapeHtml(lesson.text)}</p>
<p><strong id="question"></strong></p><div id="answers"></div><p id="reply" role="status"></p>
<script type="module">
  const task = ${source};
  question.textContent = task.question;
  for (const text of [...task.answers].sort()) {
    const button = document.createElement('button');
    button.textContent = text;
    button.onclick = () => {
      const isRight = text === task.answers[0];
      button.className = isRight ? 'right' : 'wrong';
      reply.textContent = isRight ? task.right : task.wrong;
    };
    answers.append(button);
  }
</script>
</html>`;
}

/**
 * The key has to be the id with the ending from KINDS, since artifactOf looks the book up by that
 * name.
 */
function book(lesson: Lesson, cover: string, chapters: Book['chapters']): Files {
  const { id, title, medium } = lesson;
  const language = LANGUAGES[medium];
  return { [`${id}.epub`]: epub({ id, title, language, direction: direction(lesson), cover, chapters }, MADE) };
}

/** One date for all that is packed, so that the same content gives the same bytes. */
export const MADE = '2024-04-01T00:00:00';
