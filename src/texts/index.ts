import type account from './account.json';
import type common from './common.json';
import type courses from './courses.json';
import type downloads from './downloads.json';
import type firstStart from './first-start.json';
import type lesson from './lesson.json';
import type library from './library.json';
import type reports from './reports.json';
import type scan from './scan.json';
import type search from './search.json';
import type settings from './settings.json';
import type shell from './shell.json';
import type textbook from './textbook.json';
import type users from './users.json';

/** The key of a text of the app. The build merges the files of this folder into one dictionary for each language. */
export type TextKey =
  | keyof typeof account
  | keyof typeof common
  | keyof typeof courses
  | keyof typeof downloads
  | keyof typeof firstStart
  | keyof typeof lesson
  | keyof typeof library
  | keyof typeof reports
  | keyof typeof scan
  | keyof typeof search
  | keyof typeof settings
  | keyof typeof shell
  | keyof typeof textbook
  | keyof typeof users;

/** A key, or a text that was put together at run time. A literal that is no key doesn't compile. */
export type KeyOrText<Text extends string> = string extends Text ? Text : Text extends TextKey ? Text : TextKey;

/** What a server sends where the app expects a key: it is translated when it is one, and shown as it is otherwise. */
export const serverText = (keyOrText: string): TextKey => keyOrText as TextKey;
