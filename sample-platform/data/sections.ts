/*
 * Describes the sections of a page as searches rather than as lists of contents: a section says
 * what to filter by and how to sort. A table gives the type, the sort field and the names, and
 * `PICKS` narrows some sections down to chosen courses. `PAGES` names sections by id only, and
 * `sectionOf` turns such an id into its description. The ids tie the three together, so a renamed
 * section has to change in the table, in `PICKS` and in `PAGES` alike.
 */
import { nameOf, rows, type Name } from './names';

export interface Section {
  id: string;
  /**
   * Partial, because a row may stop after the English name: "For parents" has neither `hi` nor
   * `ur`, and both are then undefined.
   */
  name: Partial<Name>;
  /** What a search must ask for to find the section's contents. */
  filters: Record<string, string[]>;
  /**
   * One field and its direction, such as `{ name: 'asc' }`.
   */
  order: Record<string, string>;
}

/** The courses that the editors have picked for a section. */
const PICKS: Record<string, string> = {
  'popular-courses': `reading-aloud number-sense fraction-talk market-maths outdoor-class low-cost-lab maps-and-routes class-council
    many-languages slow-and-quick short-films shared-phone`,
  'latest-courses': 'water-lessons field-trip kitchen storytelling ganit-khel inclusive phone-classroom first-week bird-watch',
  'parent-courses': 'none-yet',
  'assessment-courses': 'assessment quick-checks good-mistakes portfolios',
};

/**
 * The first three columns are fixed and the rest are the names in the order en, hi, ur. A section
 * without picks, such as `state-courses`, gets no `identifier` filter and so asks for the whole
 * content type. An empty string in `PICKS` would have the same effect, since it is falsy; that is
 * why `parent-courses` holds the word `none-yet` and not an empty text. Splitting at any white
 * space lets a list of picks run over several lines. Names sort from A to Z, ratings and dates
 * with the greatest first.
 */
const section = ([id, type, order, ...name]: string[]): Section => ({
  id,
  name: nameOf(name),
  filters: { contentType: [type], ...(PICKS[id] && { identifier: PICKS[id].split(/\s+/) }) },
  order: { [order]: order === 'name' ? 'asc' : 'desc' },
});

/**
 * The second column must be spelled as the search knows the content type, and the third is a field
 * name that goes into `order` unchanged. Only `name` sorts upwards, so another field that should
 * do so needs a change in `section` too.
 */
const SECTIONS = rows(`
  popular-courses | Course   | me_averageRating | Popular courses  | लोकप्रिय कोर्स  | مقبول کورس
  latest-courses  | Course   | lastPublishedOn  | New courses      | नए कोर्स       | نئے کورس
  parent-courses  | Course   | name             | For parents
  assessment-courses | Course | name            | Tests and marks
  state-courses   | Course   | name             | Courses of my state | मेरे राज्य के कोर्स | میری ریاست کے کورس
  textbooks       | TextBook | name             | Textbooks        | पाठ्यपुस्तकें    | درسی کتابیں
  stories         | Story    | me_averageRating | Stories          | कहानियाँ        | کہانیاں
`).map(section);

/**
 * Gives undefined for an unknown id, which the caller has to handle.
 */
export const sectionOf = (id: string): Section | undefined => SECTIONS.find((each) => each.id === id);

/** The sections of each page. */
export const PAGES: Record<string, string[]> = {
  Course: ['popular-courses', 'latest-courses', 'parent-courses', 'assessment-courses'],
  AnonymousCourse: ['popular-courses', 'latest-courses'],
  VasantpurCourse: ['state-courses', 'latest-courses'],
  Resource: ['textbooks', 'stories'],
};
