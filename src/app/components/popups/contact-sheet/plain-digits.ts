const NATIVE_ZEROS = [...'٠۰०০੦૦୦௦౦೦൦'].map((zero) => zero.charCodeAt(0));

/**
 * A number as the platform expects it. What was pasted from a message may have blanks and invisible marks, and a keyboard
 * may write the digits of its own language.
 */
export function plainDigits(text: string): string {
  return text.replace(/[\s\p{Cf}]/gu, '').replace(/\p{Nd}/gu, (digit) => {
    const values = NATIVE_ZEROS.map((zero) => digit.charCodeAt(0) - zero);
    return String(values.find((value) => value >= 0 && value <= 9) ?? digit);
  });
}
