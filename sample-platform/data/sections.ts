import { nameOf, rows, type Name } from './names';

export interface Section {
  id: string;
  name: Name;
  /** What a search must ask for to find the section's contents. */
  filters: Record<string, string[]>;
  order: Record<string, string>;
}

const section = ([id, type, order, ...name]: string[]): Section => ({
  id,
  name: nameOf(name),
  filters: { contentType: [type] },
  order: { [order]: order === 'name' ? 'asc' : 'desc' },
});

const SECTIONS = rows(`
  popular-courses | Course   | me_averageRating | Popular courses  | लोकप्रिय कोर्स  | مقبول کورس
  latest-courses  | Course   | lastPublishedOn  | New courses      | नए कोर्स       | نئے کورس
  state-courses   | Course   | name             | Courses of my state | मेरे राज्य के कोर्स | میری ریاست کے کورس
  textbooks       | TextBook | name             | Textbooks        | पाठ्यपुस्तकें    | درسی کتابیں
  stories         | Story    | me_averageRating | Stories          | कहानियाँ        | کہانیاں
`).map(section);

export const sectionOf = (id: string): Section | undefined => SECTIONS.find((each) => each.id === id);

/** The sections of each page. */
export const PAGES: Record<string, string[]> = {
  Course: ['popular-courses', 'latest-courses'],
  AnonymousCourse: ['popular-courses', 'latest-courses'],
  VasantpurCourse: ['state-courses', 'latest-courses'],
  Resource: ['textbooks', 'stories'],
};
