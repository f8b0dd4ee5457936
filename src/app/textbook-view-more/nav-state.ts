/*
 * Describes the navigation state that carries a subject's textbooks to their page.
 */
import type { Textbook } from '@src/app/resources/textbook-shelves';

export interface TextbookViewMoreNavState {
  content: Textbook[];
  subjectName: string;
}
