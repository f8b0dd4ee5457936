/*
 * Holds the outline of one textbook as text, and beside it a table of what the outline's columns
 * can't express. A lesson line gives identifier, kind, title, text, question and choices, and a
 * "+" line adds a question to the lesson above it. Some lines of the kind `play` end after the
 * text and have no question. `TRAITS` is joined to the lessons by identifier alone, so renaming a
 * lesson in the outline without renaming its key silently turns it back into a usual one. The
 * table also serves lessons outside this book, such as `plant-gifts`.
 */
import type { Json } from '../http';

/**
 * Only the heading of the outline below takes its identifier from here. The same word is written
 * out by hand in the key `water7-5` of `TRAITS`, in `SAMPLE_LINKS` and in the first push message,
 * so a new value must be carried to those places too, or they lead to a book that no longer has
 * this name. The identifier is also the first column of a line parted by "|", so it can't contain
 * that sign.
 */
export const REFERENCE_BOOK = 'water7';

/**
 * The textbook that has everything: each kind of lesson at its real length. A newcomer downloads it first, so all of it
 * comes. What goes wrong stands in the book "tanks7", or is read by its identifier only.
 */
export const WATER_BOOK = `
== ${REFERENCE_BOOK} | A Year of Water | vasantpur-board | english | class7 | science | WA7E
water-welcome | play | Welcome to a Year of Water | For one year we follow the water of our village. We measure the rain, look into the well and find out where every bucket goes. | What will we measure? | The rain; The wind; The stars
-- Where Water Comes From
water-reader | pdf | Water, from the Sea to Our Tap and Back Again: A Reader | Twelve pages on where water comes from, where it hides and how we keep it clean, each with something to try. | Where is most of the earth's water? | In the seas; In rivers; In clouds
water-cycle | mp4 | The Water Cycle in One Minute | The sun lifts water from the sea, the wind carries it to the hills, and the river brings it home. | What lifts water from the sea? | The heat of the sun; The moon; The fish
--- Exercises
water-check | quiz | The Water Cycle: Check Yourself | Water evaporates, condenses, falls as rain and flows back to the sea. | What do we call it when water turns into vapour? | Evaporation; Condensation; Freezing
+ What is a cloud made of? | Tiny drops of water; Smoke; Cotton
+ Where does the rain go that soaks into the soil? | Into the groundwater; Straight to the clouds; It is lost for ever
every-drop | play | Every Drop Comes Back: Five Questions | Choose, fill in, match and sort: five kinds of question on the journey of a drop.
-- Measuring the Rain
rain-gauge | web | Make a Rain Gauge | Cut the top off a bottle and set it upside down as a funnel. Stand the bottle in the open. Every morning, measure the water with a ruler. | Where should a rain gauge stand? | In the open; Under a tree; Under the roof
drop-story | epub | Tara and the Dry Well | When the well of her village runs dry, Tara goes looking for the rain of last year. A story in five chapters. | What does Tara look for? | The rain of last year; A lost goat; A new bucket
--- Exercises
water-film | youtube | Watch and Note: Water in the Forest | Watch the film. Note every place in which you see water, or something that needs it. | What should you note? | Where you see water; The names of the animals; The music
---- Look Further
water-link | link | This Week's Rainfall | The weather office measures the rain of every district. Compare its figures with those of your own gauge. | What does the weather office measure? | The rain of every district; The depth of wells; The price of water
well-depth | pdf | How Deep Is Our Well? | Tie a stone to a string and let it down until it touches the water. Measure the string. Do this on the first day of every month. | When is the water in a well highest? | After the rains; Before the rains; Always the same
+ The string is 9 metres long in May and 4 metres in October. How far has the water risen? | 5 metres; 13 metres; 4 metres
well-diary | pdf | A Diary of Our Well | Write down the depth of the water every month. After a year, join the points to a line and mark the months of rain. | When does the line rise? | In the months of rain; In the hot months; Never
-- Water at Home and in the Fields
water-states | h5p | Ice, Water, Vapour | Water is solid as ice, liquid in the pot and a gas in the air. Heat and cold turn one into the other. | What does ice become when it is warmed? | Water; Salt; Snow
water-journey | play | The Journey of Water | Watch the water go round, stop the film when it rains, and hear the four steps.
say-aloud | play | Say It Aloud | Hear a sentence about water in Hindi, English or Urdu, record it in your own voice, and put words in order.
drip | mp4 | Watering Drop by Drop | A pipe with small holes brings water right to the roots. Little is lost to the sun. The same well now waters twice the field. | Where does the pipe bring the water? | To the roots; To the leaves; To the path
--- Looking Back
water-exam | quiz | Test Yourself: A Year of Water | Three questions on the whole book. Your score is shown at the end. | In which unit is rain measured? | Millimetres; Kilograms; Hours
+ Which water is safest to drink? | Boiled water; Clear pond water; Cold water
+ What helps a well to fill again? | Letting rain soak in; Paving the yard; A stronger pump
-- For the Teacher
plan-rain | doc | Lesson Plan: Measuring the Rain | Let each group build a gauge. Set the gauges up in different places. After a week, discuss why the readings differ. | Why do the readings differ? | The places differ; Rulers shrink; Rain is never measured
plan-survey | doc | Lesson Plan: A Water Survey at Home | The children count the buckets that their family uses in a day. In class they draw a bar chart and propose one saving. | What do the children count? | Buckets; Taps; Neighbours
-- Rivers and the Sea
~~ score-hidden | quiz | How Do You Use Water? | Your answers are recorded. No score is shown. | Do you close the tap while you brush your teeth? | Always; Sometimes; Never
~~ score-obtained | quiz | Quick Quiz: Clouds | Only the points that you win are shown. | Which clouds bring heavy rain? | Tall dark ones; Thin white ones; None
~~ odd-type | doc | A Model of a Dam | A lesson of a kind that the app can't play. | What does a dam hold back? | Water; Wind; Light
~~ lost-pdf | pdf | Map of Our Rivers | A lesson whose file is gone from the server. | Where do rivers end? | In the sea; On hills; In clouds
~~ sun-and-rain | play | Sun, Cloud or Rain? | Two questions that are answered with a tap on a picture.
~~ leaf-quiz | play | Leaves, Roots and Seeds | Five questions on the parts of a plant, for fifteen marks.
~~ hostile-lesson | play | A Lesson Full of Traps | A lesson that tries to run code in the player.
~~ lost-media | play | Sun and Moon | A lesson that has lost a picture, a sound and its data.
~~ no-start | play | A Lesson without a Beginning | A lesson that has no stage to begin with.
~~ retired | pdf | Water Prices of Long Ago | A lesson that its publisher has withdrawn. | Is clean water free of cost? | No; Yes; Only at night
~~ draft | pdf | Tides | A lesson that is not published yet. | What pulls the tides? | The moon; The wind; Ships
`;

/** How a lesson or unit differs from the usual. */
export interface Traits {
  /** Members of its record. One that is undefined is left out. */
  fields?: Json;
  /** It is in its book from this version on, or up to this one. */
  since?: number;
  /**
   * Both bounds include the version they name, and a bound that is left out leaves that side open.
   * To replace one lesson by another, give the old one `until: n` and the new one `since: n + 1`,
   * as `well-depth` (until 1) and `well-diary` (since 2) do: version 1 has the first, version 2
   * the second, and none has both. With the same number on each side, that version would hold the
   * two together. Both lessons stay in the outline, whichever version is asked for.
   */
  until?: number;
  /** Its book names it, but no search finds it. */
  isUnsearchable?: boolean;
  /** Every download of its package ends halfway. */
  breaksOff?: boolean;
  /** Neither the server nor its package holds its file. */
  hasLostFile?: boolean;
  /** The heights in which its film is streamed. The greatest is the one that is downloaded. */
  heights?: number[];
}

/**
 * A lesson without an entry is a usual one, so a lookup can give undefined although the type
 * doesn't say so. A field set to `undefined` is not the same as one left out: it is there to take
 * a member away, as with the `streamingUrl` of `drip`. The question counts repeat what the outline
 * says in words, five for `every-drop`, two for `sun-and-rain`, five questions and fifteen marks
 * for `leaf-quiz`, so change both together. `water7-5` is a unit and not a lesson: it loses its
 * children and carries a message instead, whose translations must stay JSON text.
 */
export const TRAITS: Record<string, Traits> = {
  'water-reader': {
    fields: {
      creators: 'Anita Rao, Suresh Pillai',
      contributors: 'Science Teachers of Amrapur',
      publisher: 'Vasantpur Textbook Society',
      topic: ['Water cycle', 'Groundwater'],
      purpose: 'Reading',
      learningOutcome: ['Explains the water cycle', 'Suggests ways to save water'],
    },
  },
  'water-cycle': { heights: [240, 360, 720] },
  drip: { fields: { streamingUrl: undefined } },
  'water-exam': { fields: { contentType: 'SelfAssess' } },
  'plant-gifts': { fields: { contentType: 'SelfAssess', resourceType: 'Practice', totalQuestions: 7 } },
  'every-drop': { fields: { contentType: 'SelfAssess', resourceType: 'Practice', totalQuestions: 5 } },
  'sun-and-rain': { fields: { resourceType: 'Practice', totalQuestions: 2 } },
  'leaf-quiz': { fields: { resourceType: 'Practice', totalQuestions: 5, totalScore: 15 } },
  'tank-unknown': { isUnsearchable: true },
  'tank-no-package': { fields: { downloadUrl: undefined } },
  'tank-breaks': { breaksOff: true },
  'well-depth': { until: 1 },
  'well-diary': { since: 2 },
  'water7-5': {
    fields: {
      children: undefined,
      altMsg: [
        {
          key: 'comingSoonMsg',
          value: 'This chapter comes after the monsoon holidays.',
          translations: JSON.stringify({
            hi: 'यह अध्याय मानसून की छुट्टियों के बाद आएगा।',
            ur: 'یہ باب برسات کی چھٹیوں کے بعد آئے گا۔',
          }),
        },
      ],
    },
  },
  'score-hidden': { fields: { contentType: 'SelfAssess', displayScore: false } },
  'score-obtained': { fields: { scoreDisplayConfig: 'ScoreObtained' } },
  'odd-type': { fields: { mimeType: 'application/x-model' } },
  'lost-pdf': { hasLostFile: true },
  retired: { fields: { status: 'Retired' } },
  draft: { fields: { status: 'Draft' } },
};
