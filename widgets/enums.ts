/**
 * Names the texts by which callers choose a layout, a filter or an action. Each table is a plain
 * object with a type of the same name, so one import serves as value and as type. `as const` keeps
 * the exact texts, from which `ValueOf` makes a union; without it the union would widen to
 * `string` and accept any text. A template can therefore bind the plain text `mobile_textbook` and
 * still be checked.
 */
export const LibraryCardTypes = {
  RECENTLY_VIEWED: 'recently_viewed',
  MOBILE_TEXTBOOK: 'mobile_textbook',
  DESKTOP_TEXTBOOK: 'desktop_textbook',
  QRCODE_RESULT: 'qrcode_result',
} as const;
export type LibraryCardTypes = ValueOf<typeof LibraryCardTypes>;

export const CourseCardGridTypes = {
  MY_COURSE_CARD_GRID: 'my_course_card_grid',
  COURSE_CARD_GRID: 'course_card_grid',
  MY_COURSE_RECENTLY_VIEWED_CARD_GRID: 'my_course_recently_viewed_card_grid',
} as const;
export type CourseCardGridTypes = ValueOf<typeof CourseCardGridTypes>;

/**
 * `recently_viewed` is also a value of `LibraryCardTypes`, so the compiler cannot tell these two
 * apart.
 */
export const CourseCardTypes = { RECENTLY_VIEWED: 'recently_viewed', MY_COURSE_CARD: 'my_course_card' } as const;
export type CourseCardTypes = ValueOf<typeof CourseCardTypes>;

export const LibraryCardGridTypes = {
  INFINITE_CARD_GRID: 'infinite_card_grid',
  INFINITE_CARD_GRID_WITH_HOVER: 'infinite_card_grid_with_hover',
} as const;
export type LibraryCardGridTypes = ValueOf<typeof LibraryCardGridTypes>;

export const LibraryCardStackTypes = { INFINITE_CARD_STACK: 'infinite_card_stack' } as const;
export type LibraryCardStackTypes = ValueOf<typeof LibraryCardStackTypes>;

export const LibraryFiltersLayout = { ROUND: 'round', ROUND_WITH_ICONS: 'round-with-icon', SQUARE: 'square' } as const;
export type LibraryFiltersLayout = ValueOf<typeof LibraryFiltersLayout>;

export const TocMimeTypes = {
  COLLECTION: 'collection',
  VIDEO: 'video',
  AUDIO: 'audio',
  INTERACTIVE: 'interactive',
  DOCS: 'docs',
  ALL: 'all',
} as const;
export type TocMimeTypes = ValueOf<typeof TocMimeTypes>;

/**
 * The values are also used as symbol names in the icon sprite: `print` without an icon of its own
 * gets an address ending in `#print`. Renaming a value here needs a symbol of that name.
 */
export const ActionButtonType = {
  DELETE: 'delete',
  DOWNLOAD: 'download',
  FULL_SCREEN: 'fullscreen',
  PRINT: 'print',
  RATE: 'rate',
  SHARE: 'share',
  UPDATE: 'update',
} as const;
export type ActionButtonType = ValueOf<typeof ActionButtonType>;

/**
 * Indexes a table by all its keys. For `LibraryFiltersLayout` this gives `'round' |
 * 'round-with-icon' | 'square'`.
 */
type ValueOf<Table> = Table[keyof Table];
