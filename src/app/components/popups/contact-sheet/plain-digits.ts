import { latinDigits } from '@platform/player/digits';

/**
 * A number as the platform expects it. What was pasted from a message may have blanks and invisible marks, and a keyboard
 * may write the digits of its own language.
 */
export const plainDigits = (text: string): string => latinDigits(text.replace(/[\s\p{Cf}]/gu, ''));
