import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { strToU8, zipSync } from 'fflate';
import { escapeHtml } from '../pages';
import { lessons, type Kind, type Lesson } from './library';
import { document as lessonDocument, toXml } from './lesson-document';
import { lessonScene } from './pictures';

export type Files = Record<string, Uint8Array>;

interface KindOfLesson {
  mimeType: string;
  contentType: string;
  resourceType: string;
  /** The ending of its one file; without one a lesson is a folder of files. */
  file?: string;
}

export const KINDS: Record<Kind, KindOfLesson> = {
  pdf: { mimeType: 'application/pdf', contentType: 'Worksheet', resourceType: 'Worksheet', file: 'pdf' },
  epub: { mimeType: 'application/epub', contentType: 'Story', resourceType: 'Story', file: 'epub' },
  mp4: { mimeType: 'video/mp4', contentType: 'ExplanationResource', resourceType: 'Video', file: 'mp4' },
  webm: { mimeType: 'video/webm', contentType: 'ExplanationResource', resourceType: 'Video', file: 'webm' },
  youtube: { mimeType: 'video/x-youtube', contentType: 'Resource', resourceType: 'Video' },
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

/** The film of the one lesson that lies elsewhere. */
export const YOUTUBE = 'https://www.youtube.com/watch?v=aqz-KE-bpKQ';

/** Worksheets and films are made by make/files.ts and kept. The folder is found from the project's root. */
const STORED = join(process.cwd(), 'sample-platform/files');
const storedFile = (name: string): Uint8Array => readFileSync(join(STORED, name));

const made = new Map<string, Files>();

/** The files of a lesson, by their path in its folder. */
export function filesOf(lesson: Lesson): Files {
  let files = made.get(lesson.id);
  if (!files) made.set(lesson.id, (files = make(lesson)));
  return files;
}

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
      return { [`${id}.${kind}`]: storedFile(`${id}.${kind}`) };
    case 'epub':
      return { [`${id}.epub`]: epub(lesson, picture) };
    case 'youtube':
      return {};
    case 'web':
      return { 'index.html': strToU8(activity(lesson, JSON.stringify(task(lesson)))), 'picture.svg': picture };
    case 'h5p':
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
      return { 'index.vkml': strToU8(toXml('theme', lessonDocument(lesson, [lesson]))), 'assets/picture.svg': picture };
    case 'quiz': {
      const theme = lessonDocument(lesson, questionsFor(lesson));
      return { 'index.json': strToU8(JSON.stringify({ theme })), 'assets/picture.svg': picture };
    }
  }
}

/** A practice asks its own question and those of other lessons of the same subject and class. */
export function questionsFor(lesson: Lesson): Lesson[] {
  const shared = ['framework', 'medium', 'schoolClass', 'subject'] as const;
  const others = [...lessons.values()].filter(
    (each) => each !== lesson && shared.every((name) => each[name] === lesson[name]),
  );
  return [lesson, ...others.slice(0, 2)];
}

export const LANGUAGES: Record<string, string> = { english: 'en', hindi: 'hi', urdu: 'ur' };
const direction = ({ medium }: Lesson) => (medium === 'urdu' ? 'rtl' : 'ltr');

const REPLIES: Record<string, [right: string, wrong: string]> = {
  english: ['Right!', 'Try again'],
  hindi: ['सही जवाब!', 'फिर से कोशिश करो'],
  urdu: ['صحیح جواب!', 'پھر کوشش کریں'],
};

/** What an activity page needs to ask its question. */
function task({ question, answers, medium }: Lesson) {
  const [right, wrong] = REPLIES[medium];
  return { question, answers, right, wrong };
}

/** A page that tells something and asks about it. `source` is the script's expression for its task. */
function activity(lesson: Lesson, source: string): string {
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

/** A book of one cover and one chapter. Its first entry has to be the type, unpacked. */
function epub(lesson: Lesson, picture: Uint8Array): Uint8Array {
  const language = LANGUAGES[lesson.medium];
  const title = escapeHtml(lesson.title);
  const xhtml = (body: string) =>
    strToU8(`<?xml version="1.0" encoding="utf-8"?>
<html xmlns="http://www.w3.org/1999/xhtml" xmlns:epub="http://www.idpf.org/2007/ops" lang="${language}" xml:lang="${language}" dir="${direction(lesson)}">
<head><title>${title}</title><style>body { font-size: 1.2em; line-height: 1.6; } img { display: block; width: 60%; margin: 0 auto; }</style></head>
<body>${body}</body></html>`);
  const sentences = lesson.text.split(/(?<=[.!?।۔])\s+/).map((sentence) => `<p>${escapeHtml(sentence)}</p>`);
  return zipSync(
    {
      mimetype: [strToU8('application/epub+zip'), { level: 0 }],
      'META-INF/container.xml': strToU8(
        '<?xml version="1.0"?><container version="1.0" xmlns="urn:oasis:names:tc:opendocument:xmlns:container"><rootfiles><rootfile full-path="book.opf" media-type="application/oebps-package+xml"/></rootfiles></container>',
      ),
      'book.opf': strToU8(`<?xml version="1.0" encoding="utf-8"?>
<package xmlns="http://www.idpf.org/2007/opf" version="3.0" unique-identifier="id">
<metadata xmlns:dc="http://purl.org/dc/elements/1.1/"><dc:identifier id="id">${lesson.id}</dc:identifier><dc:title>${title}</dc:title><dc:language>${language}</dc:language><meta property="dcterms:modified">2024-04-01T00:00:00Z</meta></metadata>
<manifest><item id="nav" href="nav.xhtml" media-type="application/xhtml+xml" properties="nav"/><item id="cover" href="cover.xhtml" media-type="application/xhtml+xml"/><item id="text" href="text.xhtml" media-type="application/xhtml+xml"/><item id="picture" href="picture.svg" media-type="image/svg+xml" properties="cover-image"/></manifest>
<spine${direction(lesson) === 'rtl' ? ' page-progression-direction="rtl"' : ''}><itemref idref="cover"/><itemref idref="text"/></spine></package>`),
      'nav.xhtml': xhtml(`<nav epub:type="toc"><ol><li><a href="text.xhtml">${title}</a></li></ol></nav>`),
      'cover.xhtml': xhtml(`<h1>${title}</h1><img src="picture.svg" alt=""/>`),
      'text.xhtml': xhtml(`${sentences.join('')}<h2>${escapeHtml(lesson.question)}</h2>`),
      'picture.svg': picture,
    },
    { mtime: MADE },
  );
}

/** One date for all that is packed, so that the same content gives the same bytes. */
export const MADE = '2024-04-01T00:00:00';
