/*
 * Builds the gallery's lists of the widget library's components: cards and grids of the library,
 * courses, and what belongs to a table of contents. The chosen Words are first put into objects of
 * the shape the widgets read, and these are then varied by a type or a flag. Where the library
 * lists its types, the specimens are made from that list, so a type added there appears without a
 * change here.
 */
import { CourseCardComponent } from '@widgets/cards/course-card.component';
import { LibraryCardComponent } from '@widgets/cards/library-card.component';
import { MyCourseCardComponent } from '@widgets/cards/my-course-card.component';
import { PlayerActionsComponent } from '@widgets/content-details/player-actions.component';
import { TocItemComponent } from '@widgets/content-details/toc-item.component';
import { FaqComponent } from '@widgets/faq/faq.component';
import {
  ActionButtonType,
  CourseCardGridTypes,
  LibraryCardGridTypes,
  LibraryCardTypes,
  LibraryFiltersComponent,
  TocMimeTypes,
  type TocNode,
} from '@widgets/index';
import { CourseCardsHlistComponent } from '@widgets/layouts/course-cards-hlist.component';
import { LibraryCardsGridComponent } from '@widgets/layouts/library-cards-grid.component';
import { LibraryCardsStackComponent } from '@widgets/layouts/library-cards-stack.component';
import { MimeTypeMasterData } from '@widgets/pipes/mime-type-master-data';
import { staticData } from '@widgets/samples';
import { type Specimen, specimen, type Translate } from './specimen';
import type { Words } from './words';

/**
 * A content as the cards read it, used for the app's own cards too. Without a grade the list of
 * grades is empty rather than holding an empty entry; 'Class 7' gives a list of one. One picture
 * serves as badge, icon and card image.
 */
export const bookOf = (words: Words) => ({
  name: words.book,
  subject: words.subject,
  gradeLevel: words.grade ? [words.grade] : [],
  medium: words.medium,
  organisation: [words.organisation],
  resourceType: words.subject,
  badgeAssertions: [{ badgeClassImage: words.picture }],
  appIcon: words.picture,
  cardImg: words.picture,
});

export function librarySpecimens(words: Words, translate: Translate): Specimen[] {
  const content = bookOf(words);
  const card = { content, cardImg: words.picture };
  // Four times the same book, of which only the first is on the device. With a maxCardCount of 2,
  // as some specimens have it, there are more contents than places.
  const list = {
    title: words.subject,
    contentList: [{ ...content, isAvailableLocally: true }, content, content, content],
    viewMoreButtonText: translate('VIEW_MORE'),
  };
  const hoverData = [{ label: translate('DOWNLOAD') }, { label: translate('SHARE'), disabled: true }];
  // The loading card and the loading grid get no content at all, while the loading stack gets two,
  // replacing the four of the list. The numbers in selectedItems are positions counted from 0:
  // they pick the medium of the words in one filter and their grade in the other.
  return [
    ...Object.values(LibraryCardTypes).map((type) =>
      specimen(`Card: ${type}`, LibraryCardComponent, { ...card, type }, 'padded'),
    ),
    specimen(
      'Card: with a section',
      LibraryCardComponent,
      { ...card, type: 'qrcode_result', moreInfoLabel: 'Section', section: words.unit },
      'padded',
    ),
    specimen('Card: offline', LibraryCardComponent, { ...card, isOffline: true }, 'padded'),
    specimen('Card: loading', LibraryCardComponent, { isLoading: true }, 'padded'),
    specimen('Stack', LibraryCardsStackComponent, list),
    specimen('Stack: offline', LibraryCardsStackComponent, { ...list, isOffline: true, maxCardCount: 2 }),
    specimen('Stack: loading', LibraryCardsStackComponent, {
      ...list,
      isLoading: true,
      contentList: [content, content],
    }),
    ...Object.values(LibraryCardGridTypes).map((type) =>
      specimen(`Grid: ${type}`, LibraryCardsGridComponent, { ...list, type, hoverData, maxCardCount: 2 }),
    ),
    specimen('Grid: loading', LibraryCardsGridComponent, { isLoading: true, maxCardCount: 1 }),
    specimen('Media', LibraryFiltersComponent, {
      layout: 'square',
      list: [words.medium, 'Tamil', 'Marathi', 'Bengali'],
      selectedItems: [0],
    }),
    specimen('Classes', LibraryFiltersComponent, {
      layout: 'round',
      list: ['Class 6', words.grade, 'Class 8', 'Class 9', 'Class 10'],
      selectedItems: [1],
    }),
    specimen('Content types', LibraryFiltersComponent, {
      layout: 'round-with-icon',
      list: [TocMimeTypes.ALL, TocMimeTypes.VIDEO, TocMimeTypes.DOCS, TocMimeTypes.INTERACTIVE],
    }),
  ];
}

export function courseSpecimens(words: Words, translate: Translate): Specimen[] {
  // The kind ends the name of the class: 'danger' makes card-section-danger. The text goes into
  // the markup as it is.
  const notice = (kind: string, text: string) =>
    `<div class="card-section-${kind}"><img src="assets/imgs/ic_info.svg" alt="">${text}</div>`;
  // Joins the course as it is offered and the user's enrolment in it. Both names are there, name
  // and courseName, so that one object can fill the plain card, the joined card and the row.
  const course = (completionPercentage: number, endDate: string | null, info_to_display: string) => {
    const offer = { name: words.course, orgDetails: { orgName: words.organisation } };
    const enrolment = { courseName: words.course, content: offer, completionPercentage, batch: { endDate } };
    return { ...offer, ...enrolment, cardImg: words.picture, info_to_display };
  };
  // One course in each state: 40 percent with an end far ahead, 70 percent with an end long past,
  // and 100 percent with no end. The date in the first notice is written by hand and has to be
  // changed along with the endDate. The keys show up in names such as 'Joined: late'.
  const courses = {
    running: course(40, '2999-03-31', notice('secondary', translate('COMPLETE_BY', '31/03/2999'))),
    late: course(70, '2001-03-31', notice('danger', translate('COURSE_ENDED'))),
    done: course(100, null, notice('secondary', words.unit)),
  };
  const card = (shown: typeof courses.done) => ({
    course: shown,
    cardImg: words.picture,
    section: shown.info_to_display,
  });
  // Three courses for two places, so that one is left over.
  const row = {
    title: words.subject,
    contentList: Object.values(courses),
    maxCardCount: 2,
    viewMoreButtonText: translate('VIEW_ALL'),
  };
  return [
    specimen('Course', CourseCardComponent, card(courses.late), 'padded'),
    ...Object.entries(courses).map(([state, shown]) =>
      specimen(`Joined: ${state}`, MyCourseCardComponent, card(shown), 'padded'),
    ),
    specimen('Joined: offline', MyCourseCardComponent, { ...card(courses.running), isOffline: true }, 'padded'),
    ...Object.values(CourseCardGridTypes).flatMap((type) => [
      specimen(`Row: ${type}`, CourseCardsHlistComponent, { ...row, type }),
      specimen(`Row: ${type}, loading`, CourseCardsHlistComponent, { ...row, type, isLoading: true }),
    ]),
  ];
}

export function contentsSpecimens(words: Words, translate: Translate): Specimen[] {
  const lesson = (identifier: string, mimeType: string) => ({
    identifier,
    mimeType,
    name: words.lesson,
    appIcon: words.picture,
  });
  // Takes lessons and further units alike, which lets the tree below be nested to any depth.
  const unit = (identifier: string, ...children: TocNode[]) => ({
    identifier,
    children,
    name: words.unit,
    mimeType: MimeTypeMasterData.COLLECTION,
  });
  // Covers the awkward cases: a lesson two units deep (book, first, part, sheet), one that hangs
  // on the book itself, and the identifier 'film' in two units. The second unit holds no PDF, so
  // it has nothing to show among the documents. No lesson is audio, and the specimen without a
  // match relies on that.
  const tocData = unit(
    'book',
    unit('first', lesson('film', 'video/mp4'), unit('part', lesson('sheet', 'application/pdf'))),
    unit('second', lesson('film', 'video/mp4')),
    lesson('index', 'application/pdf'),
  );
  // The type is partial because the library has actions that aren't listed here; each lookup must
  // reckon with undefined.
  const labels: Partial<Record<string, string>> = {
    download: translate('DOWNLOAD'),
    share: translate('SHARE'),
    update: translate('UPDATE'),
    rate: words.subject,
  };
  // One button for each action the library knows. An action without a label shows its own name,
  // and only the print button is disabled.
  const actionButtons = Object.values(ActionButtonType).map((name) => ({
    name,
    label: labels[name] ?? name,
    disabled: name === ActionButtonType.PRINT,
  }));
  // One question in the chosen words and one from the library's samples. The specimen puts this
  // list after the spread, so it replaces the sample's own and leaves the sample object unchanged.
  const faqs = [{ topic: words.question, description: words.answer }, staticData.faqs[0]];
  return [
    specimen('Contents', TocItemComponent, { tocData }),
    specimen('Contents: documents', TocItemComponent, { tocData, activeMimeTypeFilter: MimeTypeMasterData.DOCS }),
    specimen('Contents: no match', TocItemComponent, { tocData, activeMimeTypeFilter: MimeTypeMasterData.AUDIO }),
    specimen('Player actions', PlayerActionsComponent, { actionButtons }),
    specimen('Questions', FaqComponent, { data: { ...staticData, faqs } }),
  ];
}
