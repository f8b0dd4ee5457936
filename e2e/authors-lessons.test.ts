/*
 * Plays whole lessons in the app's player and compares them with a table of what their authors
 * expect. Each lesson is streamed from its folder through a faked address, and its steps are
 * carried out one after another on the same page, so each builds on the state that the former one
 * left. After a step the visible texts and some colours are compared; after the last one, the lit
 * words and the events that the player has reported. A new lesson needs only a folder and an entry
 * in the table.
 */
import { readFile } from 'node:fs/promises';
import { expect, test, type Page } from '@playwright/test';
import { lookup } from 'mrmime';
import { LessonStage, type Point } from './screens/lesson-stage';
import { contentRecord, playInFrame } from './stand-in-app';

/**
 * What an entry leaves out must not happen: the defaults in the loop below are no scores, no
 * sounds, no end and no lit word.
 */
interface Expected {
  /** What the learner does, then every text that shows, and colours with their places in percent. */
  steps: [does: string, ...shows: string[]][];
  /** What is reported: the pages in their order, the last score of each question, sounds, and how far the learner was. */
  pages: string;
  /**
   * By the name of the question. Only the last report counts: "soil" is answered with Mango and
   * then with Carrot, and has to end at 1.
   */
  scores?: Record<string, number>;
  /**
   * In the order in which they were heard, with repeats: two taps on the bell give "hill:bell"
   * twice.
   */
  heard?: string[];
  /**
   * One number for each reported end of the lesson, so an empty list means that the learner hasn't
   * reached it.
   */
  progress?: number[];
  /** The words that were lit one by one. A busy phone skips some, but not the last of a text. */
  lit?: RegExp;
}

/** As authors in schools write them. Each is a folder in "authors-lessons/". */
const LESSONS: Record<string, Expected> = {
  'lost-goat': {
    steps: [
      ['start', 'Moti the goat is lost.', 'Where is she? Tap her!'],
      ['tap 50,55', 'Moti the goat is lost.', 'Where is she? Tap her!', 'Baa!', '#a05a2c at 50,55'],
      ['press Next', 'Ting ting ting', 'Ring', 'It is quiet.'],
      ['tap Ring', 'Ting ting ting', 'Ring', 'A bell!'],
      ['tap Ring', 'Ting ting ting', 'Ring'],
      ['press Next', 'Come home, Moti!', 'Here I am, Ma.', 'Read it again'],
      ['follow Read it again', 'Moti the goat is lost.', 'Where is she? Tap her!'],
      ['press Next', 'Ting ting ting', 'Ring', 'It is quiet.'],
      ['press Next', 'Come home, Moti!', 'Here I am, Ma.', 'Read it again'],
      // Only this action names the sound.
      ['tap Here I am, Ma.', 'Come home, Moti!', 'Here I am, Ma.', 'Read it again', 'Ting!'],
    ],
    pages: 'home hill found home hill found',
    lit: /^Moti .*lost\. .*ting .*ting .*lost\.$/,
    heard: ['home:bell', 'hill:bell', 'hill:bell', 'found:chime'],
  },
  'harvest-quiz': {
    steps: [
      ['start', 'Which one grows under the soil?', 'Mango', 'Carrot', 'Wheat'],
      ['answer Mango, then Try again', 'Which one grows under the soil?', 'Mango', 'Carrot', 'Wheat'],
      ['answer Carrot, then Next', 'Which two give oil?', 'Mustard', 'Potato', 'Sesame'],
      ['answer Mustard, then Next', 'What is planted in wet fields in June?', ''],
      ['fill PADDY', 'What is planted in wet fields in June?', 'PADDY'],
      ['submit, then Next', 'What does it give?', 'Cow', 'Hen', 'Eggs', 'Milk'],
      ['drag Eggs to Hen', 'What does it give?', 'Cow', 'Hen', 'Eggs', 'Milk'],
      ['drag Milk to Cow', 'What does it give?', 'Cow', 'Hen', 'Eggs', 'Milk'],
      // Five of six: 83 %.
      ['submit, then Next', 'Nearly a farmer!'],
    ],
    pages: 'quiz result',
    scores: { soil: 1, oil: 1, june: 1, gives: 2 },
  },
  'mango-stall': {
    steps: [
      ['start', '2', 'More', 'Less', 'Pay', '#ff9900 at 20,30', '#ffffff at 50,58'],
      ['tap More', '3', 'More', 'Less', 'Pay'],
      ['tap More', '4', 'More', 'Less', 'Pay', 'That is heavy!'],
      ['tap Less', '3', 'More', 'Less', 'Pay'],
      ['tap More', '4', 'More', 'Less', 'Pay', 'That is heavy!'],
      ['tap Pay', 'Rupees to pay:', '60', 'You get a free mango.'],
    ],
    pages: 'stall bill',
  },
  'bangla-words': {
    steps: [
      ['start', 'গরু', 'নদী', 'বৃষ্টি', 'Tap a word.'],
      ['tap নদী', 'গরু', 'নদী', 'বৃষ্টি', 'River'],
      ['tap গরু', 'গরু', 'নদী', 'বৃষ্টি', 'Cow'],
      ['press Next', 'শব্দ মেলাও', 'গরু', 'নদী', 'বৃষ্টি', 'Rain', 'Cow', 'River'],
      ['drag Rain to বৃষ্টি', 'শব্দ মেলাও', 'গরু', 'নদী', 'বৃষ্টি', 'Rain', 'Cow', 'River'],
      ['drag Cow to গরু', 'শব্দ মেলাও', 'গরু', 'নদী', 'বৃষ্টি', 'Rain', 'Cow', 'River'],
      ['drag River to নদী', 'শব্দ মেলাও', 'গরু', 'নদী', 'বৃষ্টি', 'Rain', 'Cow', 'River'],
      ['submit, then Next'],
    ],
    pages: 'learn match',
    scores: { 'pairs-1': 3 },
    progress: [100],
  },
  'river-map': {
    steps: [
      ['start', 'Ganga', 'Brahmaputra', 'Moves:', '#ffe08a at 11,13', '#ffe08a at 56,13'],
      // Beside its place, which it reaches by half its size.
      ['drag Ganga to 37,44', 'Ganga', 'Brahmaputra', 'Moves:', '1', '#cce8b5 at 11,13', '#ffe08a at 44,52'],
      ['drag Brahmaputra to 15,90', 'Ganga', 'Brahmaputra', 'Moves:', '1', '#ffe08a at 56,13'],
      ['press Next'],
      ['tap 30,45', 'This is the Kaveri.'],
      ['tap 70,45', 'This is the Godavari.'],
      ['press Next', 'Rice'],
      // From one group to another.
      ['drag Rice to 62,48', 'Rice', '#ffe08a at 64,55'],
    ],
    pages: 'map south fields',
  },
  'market-table': {
    steps: [
      ['start', 'Monday', 'Friday', 'Onions', '30', '38', 'Okra', '45', '40', 'Salt', '20', 'Tap a row.'],
      ['tap Salt', 'Monday', 'Friday', 'Onions', '30', '38', 'Okra', '45', '40', 'Salt', '20'],
      ['press Next', '3', '6', '9', '12', 'Five threes are', '15'],
    ],
    pages: 'prices times',
  },
  sunrise: {
    steps: [
      ['start', 'Bird', 'Wake up', '#ffb300 at 20,89'],
      ['tap Wake up', 'Bird', 'Wake up', 'Chirp!', '#ffb300 at 50,19', '#bfe6ff at 20,89'],
      ['press Next', 'The flower is open.', '#d81b60 at 50,62'],
    ],
    pages: 'morning garden',
  },
  'tortoise-race': {
    steps: [
      ['start', 'Steps of the tortoise:', '5', 'She has won!'],
      ['press Next', 'The hare is asleep.'],
      ['press Next', 'Slow and steady wins.', 'Tara'],
    ],
    pages: 'race rest end',
  },
  'village-walk': {
    steps: [
      ['start', 'Where do you go?', 'The well', 'The school'],
      ['tap The well', 'The well is deep.', '#0b63c5 at 90,88', '#17754c at 10,88'],
      ['tap 10,88', 'Where do you go?', 'The well', 'The school', 'seen'],
      ['tap The school', 'The school is full of songs.'],
      ['tap 90,88', 'Where do you go?', 'The well', 'The school', 'seen', 'You have seen it all.'],
    ],
    pages: 'square well square school square',
  },
  'two-friends': {
    steps: [
      ['start', 'Asha', 'Mango', 'Guava', '1', ''],
      ['fill a kite', 'Asha', 'Mango', 'Guava', '1', 'a kite'],
      ['tap 20,50', 'Asha', 'Mango', 'Guava', '2', 'a kite', '#cc0000 at 45,50'],
      ['press Next', 'Ravi', 'Banana', '5', ''],
      ['tap 20,50', 'Ravi', 'Banana', '15', '', '#0000cc at 75,50'],
      ['press Previous', 'Asha', 'Mango', 'Guava', '1', 'a kite', '#cc0000 at 20,50'],
    ],
    pages: 'asha ravi asha',
  },
  'flower-cards': {
    steps: [
      ['start', 'Lotus', 'Jasmine', 'Our garden', '', ''],
      ['tap Lotus', 'Lotus', 'In the pond', 'Jasmine', 'Our garden', '', ''],
      ['tap Jasmine', 'Lotus', 'In the pond', 'Jasmine', 'On the fence', 'Our garden', '', ''],
      ['tap Lotus', 'Lotus', 'Jasmine', 'On the fence', 'Our garden', '', ''],
      // Each seed into the pot of its own card.
      ['drag 20,69 to 39,67', 'Lotus', 'Jasmine', 'On the fence', 'Our garden', '', '', '#0b63c5 at 39,67'],
      ['fill white', 'Lotus', 'Jasmine', 'On the fence', 'Our garden', '', 'white'],
      ['press Next', 'You have turned\nall the cards.', 'Our garden', '#ffffff at 50,50'],
      ['press Previous', 'Lotus', 'Jasmine', 'Our garden', '', 'white'],
    ],
    pages: 'cards end cards',
  },
};

/** What these tests read of the player's events. */
interface Reported {
  /**
   * No event has all of these: "type" and "id" are read from INTERACT, "pageid" from IMPRESSION,
   * "item" and "score" from ASSESS, "summary" from END. The cast below checks none of it.
   */
  type: string;
  id: string;
  pageid: string;
  item: { id: string };
  score: number;
  summary: { progress: number }[];
}

type LitWindow = Window & { litWords?: string[] };

test.use({ viewport: { width: 844, height: 390 } });

/** Streams a lesson from its folder. */
async function play(page: Page, lesson: string) {
  // Names under ".test" are reserved and lead to no real server; the route below answers in its
  // place, and so has to stand before the player is opened.
  const streamingUrl = `https://lessons.test/${lesson}`;
  await page.route(`${streamingUrl}/**`, async (route) => {
    const path = new URL(route.request().url()).pathname;
    // The path begins with "/" and the lesson's name, which leads straight into its folder. A file
    // that can't be read becomes a 404, while an empty one still counts as found, since a buffer
    // without bytes is truthy.
    const body = await readFile(`e2e/authors-lessons${path}`).catch(() => undefined);
    // The lesson comes from another origin than the app, so the browser hides the answer from
    // scripts without this header. The 404 carries it too, so that the player sees a missing file
    // and not a broken connection.
    const headers = { 'Access-Control-Allow-Origin': '*' };
    return route.fulfill(body ? { body, headers, contentType: lookup(path) ?? 'text/xml' } : { status: 404, headers });
  });
  const content = contentRecord({
    ...{ identifier: lesson, mimeType: 'application/vnd.drovan.vkml-archive', basePath: '' },
    ...{ isAvailableLocally: false, contentData: { streamingUrl } },
  });
  return playInFrame(page, { content, config: {} });
}

/** Words are lit only for a moment each. */
const noteLitWords = (page: Page) =>
  page.addInitScript(() => {
    // The word that was lit at the last look. One change of style may call the observer several
    // times for the same word, which must be noted once.
    let last: Element | null = null;
    const words: string[] = ((window as LitWindow).litWords = []);
    new MutationObserver(() => {
      const word = document.querySelector('.pc-ht-word[style*="background-color"]');
      if (word && word !== last) words.push(word.textContent);
      // Becomes null when nothing is lit, so the same word counts again if it is lit again after a
      // pause.
      last = word;
    }).observe(document, { subtree: true, attributeFilter: ['style'] });
  });

/**
 * Two whole numbers with a comma are a place in percent: "50,55" gives [50, 55]. Anything else,
 * such as "Ring", stays the name of what is shown.
 */
const placeOf = (words: string): Point | string =>
  /^\d+,\d+$/.test(words) ? (words.split(',').map(Number) as Point) : words;
const isColour = (shown: string) => shown.startsWith('#');

for (const [lesson, { steps, lit = /^$/, pages, scores = {}, heard = [], progress = [] }] of Object.entries(LESSONS)) {
  test(`the lesson "${lesson}" does what its author expects`, async ({ page }) => {
    // Has to come before the lesson is opened, as a script of this kind runs only in pages and
    // frames that load afterwards.
    await noteLitWords(page);
    const { frame, events } = await play(page, lesson);
    const control = (name: string | RegExp) => frame.getByRole('button', { name, exact: true });
    const stage = new LessonStage({ control, frame, landmark: page.locator('#contentPlayer') });
    // One entry for each verb that a step may begin with. An unknown verb finds no function, and
    // the test fails there.
    const act: Record<string, (what: string, then: string) => Promise<void>> = {
      start: async () => undefined,
      press: (name) => control(name).click(),
      follow: (link) => frame.getByText(link).click(),
      fill: (answer) => frame.locator('#gameArea input').first().fill(answer),
      tap: (what) => stage.tap(placeOf(what)),
      drag: (what, to) => stage.drag(placeOf(what), placeOf(to)),
      answer: (option, then) => stage.answer(option, new RegExp(then, 'i')),
      // The button to go on is looked for only in the popup that answers the submission, since the
      // lesson has a Next of its own.
      submit: async (_, then) => {
        await control(/^Submit$/i).click();
        await frame.locator('.pc-backdrop:visible').getByRole('button', { name: then }).click();
      },
    };
    // Joins the names of what the stage shows with the texts of the page's own elements. An input
    // counts by its value, so an empty one appears as "" in the table. Sorting makes the order of
    // drawing irrelevant.
    const texts = async () => {
      const ofPage = await frame
        .locator('#gameArea > [data-lesson]:visible')
        .evaluateAll((elements) =>
          elements.map((element) => (element instanceof HTMLInputElement ? element.value : element.textContent.trim())),
        );
      return [...Object.keys((await stage.read()).places), ...ofPage].sort();
    };

    for (const [does, ...shows] of steps) {
      // Splits a step into verb, object and target: "drag Eggs to Hen" gives "drag", "Eggs",
      // "Hen", and "submit, then Next" gives "submit", "", "Next". The split is at the first " to
      // " or ", then ", so the name of an object can't contain either.
      const [, verb = '', what = '', then = ''] = /^(\w+) ?(.*?)(?:(?:, then | to )(.+))?$/.exec(does)!;
      await act[verb]!(what, then);
      // The list has to be complete, as one text too many fails as well. A step that names nothing
      // is not compared at all, like the last one of "bangla-words". Polling leaves time for
      // animations and sounds.
      if (shows.length) await expect.poll(texts, does).toEqual(shows.filter((shown) => !isColour(shown)).sort());
      for (const [colour, place = ''] of shows.filter(isColour).map((shown) => shown.split(' at '))) {
        // The first three bytes are red, green and blue: 160, 90, 44 becomes "a05a2c". The digits
        // come out in small letters, so the table must have them so, too.
        const found = async () => Buffer.from(await stage.pixel(placeOf(place) as Point)).toString('hex', 0, 3);
        await expect.poll(async () => `#${await found()}`, `${does}: the colour at ${place}`).toBe(colour);
      }
    }

    // Each frame has a list of its own, so it is read in the one that holds the canvas.
    expect(await stage.canvas.evaluate(() => (window as LitWindow).litWords?.join(' '))).toMatch(lit);
    const reported = async () => {
      const edata = async (kind: string) => (await events(kind)).map(({ edata }) => edata as unknown as Reported);
      // Identifiers that end in "_sound" are left out, so they never appear under "heard".
      const sounds = (await edata('INTERACT')).filter(({ type, id }) => type === 'LISTEN' && !id.endsWith('_sound'));
      return {
        pages: (await edata('IMPRESSION')).map(({ pageid }) => pageid).join(' '),
        scores: Object.fromEntries((await edata('ASSESS')).map(({ item, score }) => [item.id, score])),
        heard: sounds.map(({ id }) => id),
        progress: (await edata('END')).map(({ summary }) => summary[0]?.progress),
        errors: await edata('ERROR'),
      };
    };
    // Events may arrive after the last step, so all are read again until everything agrees at
    // once. A single reported error fails the lesson.
    await expect.poll(reported).toEqual({ pages, scores, heard, progress, errors: [] });
  });
}
