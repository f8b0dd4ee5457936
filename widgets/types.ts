// What the widgets read of their callers' records, and what they report. The records may hold more.
import type { ActionButtonType } from './enums';

export type Maybe<T> = T | null | undefined;
export type Texts = string | readonly string[];

/** A tap, and the record behind what was tapped. */
export interface CardClickEvent<T, E = Event> {
  event: E;
  data: T;
}

export interface LibraryContent {
  name?: string;
  subject?: Texts;
  gradeLevel?: Texts;
  medium?: Texts;
  organisation?: Texts;
  badgeAssertions?: readonly { badgeClassImage?: string }[];
  resourceType?: string;
  hoverData?: unknown;
}

/** A content in a stack or a grid. */
export interface ListedContent extends LibraryContent {
  cardImg?: string;
  appIcon?: string;
  isAvailableLocally?: boolean;
}

export interface Course {
  name?: string;
  orgDetails?: Maybe<{ orgName?: string }>;
}

export interface EnrolledCourse {
  courseName?: string;
  content?: Maybe<Course>;
  completionPercentage?: Maybe<number | string>;
  batch?: Maybe<{ endDate?: Maybe<string> }>;
}

/** A course or an enrolment in a row of cards. */
export interface ListedCourse extends Course, EnrolledCourse {
  cardImg?: string;
  /** The markup of the card's notice. */
  info_to_display?: string;
}

export interface HoverAction {
  label: string;
  disabled?: boolean;
}

export interface HoverActionEvent<A = HoverAction, T = unknown> {
  event: Event;
  hover: A;
  content: T;
}

/** What a card hands to its caller's hover template. */
export interface HoverContext {
  $implicit: unknown;
  hoverData: unknown;
  content: Maybe<LibraryContent>;
}

/** One node of a collection's tree. */
export interface TocNode {
  identifier: string;
  name?: string;
  appIcon?: string;
  mimeType?: string;
  children?: TocNode[];
  /** JSON text: how many contents of each MIME type lie below the node. */
  mimeTypesCount?: string;
  /** Written by the table of contents, since one content can stand in several units. */
  qvUniqueIdentifier?: string;
}

/** The event is empty when the active card announces itself. */
export type TocCardClickEvent = CardClickEvent<TocNode, Event | Record<string, never>>;

export interface PlayerActionButton {
  name: ActionButtonType;
  label: string;
  /** A picture, or a symbol of a sprite. Left empty, it becomes the library's symbol of that name. */
  iconPath?: string;
  disabled?: boolean;
}

export interface ModalContent {
  title?: string;
  hideCloseButton?: boolean;
  closeButtonText?: string;
  class?: string;
  contentHeading?: string;
  contentDescription?: string;
  contentMetadata?: string;
  actionButtons?: readonly { text: string; class?: string; action: string }[];
}

export interface FaqEntry {
  topic: string;
  /** May hold markup. */
  description: string;
}

type FaqText =
  | 'help'
  | 'resolveMsg'
  | 'helpMsg'
  | 'yesMsg'
  | 'noMsg'
  | 'thanksMsg'
  | 'sorryMsg'
  | 'knowMoreMsg'
  | 'typeHere'
  | 'submitButton';

export interface FaqDocument {
  constants: Partial<Record<FaqText, string>>;
  faqs: FaqEntry[];
}

export interface FaqAction {
  action: 'toggle-clicked' | 'yes-clicked' | 'no-clicked' | 'submit-clicked';
  position: number;
  value: FaqEntry & { knowMoreText?: string };
  isOpened?: boolean;
}
