/*
 * Describes a lesson as a tree of plain records, and turns such trees into XML. The tree has two
 * stages, linked both ways by their next and previous parameters, and a controller that carries
 * the questions as JSON text. The second stage iterates over that controller by its id and reads
 * the current question through the variable item. The members __cdata and __text tell toXml to
 * write content instead of an attribute.
 */
import type { Json } from '../http';
import { escapeHtml } from '../pages';
import type { Lesson, Question } from './library';

/** The document of an interactive lesson: a stage that tells something, then one that asks the questions in turn. */
export function document(lesson: Lesson, asked: Question[]): Json {
  const ground = { type: 'rect', x: 0, y: 0, w: 100, h: 100, fill: '#f4f7fb' };
  // Applies to the story's own text; the title and the questions are centred whatever the medium.
  const align = lesson.medium === 'urdu' ? 'right' : 'left';
  return {
    id: 'theme',
    startStage: 'story',
    ver: '0.2',
    manifest: { media: [{ id: 'picture', src: 'assets/picture.svg', type: 'image' }] },
    controller: [{ name: 'questions', type: 'items', id: 'questions', __cdata: JSON.stringify(questions(asked)) }],
    stage: [
      {
        id: 'story',
        x: 0,
        y: 0,
        w: 100,
        h: 100,
        param: [{ name: 'next', value: 'ask' }],
        shape: [ground],
        image: [{ asset: 'picture', x: 11, y: 26, w: 28, h: 50 }],
        text: [
          {
            x: 10,
            y: 8,
            w: 80,
            h: 12,
            fontsize: 72,
            weight: 'bold',
            color: '#0b63c5',
            align: 'center',
            __text: lesson.title,
          },
          { x: 42, y: 28, w: 48, h: 50, fontsize: 52, color: '#1c2733', align, lineHeight: 1.5, __text: lesson.text },
        ],
      },
      {
        id: 'ask',
        x: 0,
        y: 0,
        w: 100,
        h: 100,
        iterate: 'questions',
        var: 'item',
        param: [{ name: 'previous', value: 'story' }],
        shape: [ground],
        text: [
          {
            x: 10,
            y: 10,
            w: 80,
            h: 20,
            fontsize: 60,
            weight: 'bold',
            color: '#1c2733',
            align: 'center',
            model: 'item.title',
          },
        ],
        mcq: [
          {
            model: 'item',
            options: [
              {
                layout: 'table',
                options: 'options',
                x: 20,
                y: 34,
                w: 60,
                h: 48,
                cols: 1,
                marginY: 4,
                stroke: '#0b63c5',
                'stroke-width': 2,
              },
            ],
          },
        ],
      },
    ],
  };
}

/**
 * Takes the first of a question's answers as the right one, so their order in the library matters.
 * A question is worth 1 mark, which makes the number asked the highest score too: three questions
 * give a count, total_items and max_score of 3.
 */
function questions(asked: Question[]): Json {
  return {
    identifier: 'questions',
    item_sets: [{ id: 'set', count: asked.length }],
    total_items: asked.length,
    max_score: asked.length,
    shuffle: false,
    showImmediateFeedback: true,
    items: {
      set: asked.map(({ id, question, answers }) => ({
        identifier: `${id}-question`,
        qid: `${id}-question`,
        type: 'mcq',
        qlevel: 'EASY',
        title: question,
        max_score: 1,
        options: answers.map((text, i) => ({
          value: { type: 'text', asset: text, text, resvalue: text, fontsize: 88 },
          answer: i === 0,
          score: i === 0 ? 1 : 0,
        })),
      })),
    },
  };
}

/** The XML form of a record: plain members become attributes, records and lists become elements. */
export function toXml(tag: string, record: Json): string {
  // Gathered apart from the content, because a record may list an attribute after a child while
  // the opening tag needs all attributes at once.
  let attributes = '';
  let content = '';
  // A list yields one element per entry under the list's own name, and an empty list none. Null
  // counts as an object here and would throw in the recursive call, so an absent member has to be
  // left out, not set to null.
  for (const [name, value] of Object.entries(record)) {
    // Written unescaped, so that JSON keeps its quotes. The value must not contain the mark that
    // ends a CDATA section.
    if (name === '__cdata') content += `<![CDATA[${value}]]>`;
    else if (name === '__text') content += escapeHtml(value);
    else if (typeof value === 'object') for (const child of [value].flat()) content += toXml(name, child);
    else attributes += ` ${name}="${escapeHtml(value)}"`;
  }
  return `<${tag}${attributes}>${content}</${tag}>`;
}
