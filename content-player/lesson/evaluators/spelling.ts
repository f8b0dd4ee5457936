import { latinDigits } from '@platform/player/digits';

/** What keyboards and word processors write in more than one way, and `normalize()` leaves as it is. */
const OTHER_WAYS: [written: RegExp, as: string][] = [
  // A letter that others make with a joiner.
  [/ണ്\u200d/g, 'ൺ'],
  [/ന്\u200d/g, 'ൻ'],
  [/ര്\u200d/g, 'ർ'],
  [/ല്\u200d/g, 'ൽ'],
  [/ള്\u200d/g, 'ൾ'],
  [/ക്\u200d/g, 'ൿ'],
  [/ൻ്റ/g, 'ന്റ'],
  [/ত্\u200d/g, 'ৎ'],
  [/र्\u200d/g, 'ऱ्'],
  // All else that nobody sees. Only a joiner before the Bengali hasanta makes another word.
  [/(?!\u200d\u09cd)\p{Default_Ignorable_Code_Point}/gu, ''],
  [/\s+/g, ' '],
  [/[‘’ʼ]/g, "'"],
  [/[“”]/g, '"'],
  [/[‐‑–−]/g, '-'],
];

const FULL_WIDTH = 0xfee0;

/** A text in the one way in which answers are compared. What a reader would call a mistake stays one. */
export function asSpelled(text: string): string {
  const narrow = text.replace(/[！-～]/g, (sign) => String.fromCharCode(sign.charCodeAt(0) - FULL_WIDTH));
  return OTHER_WAYS.reduce((spelled, [written, as]) => spelled.replace(written, as), latinDigits(narrow.normalize()));
}
