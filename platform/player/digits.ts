const NATIVE_ZEROS = [...'٠۰०০੦૦୦௦౦೦൦'].map((zero) => zero.charCodeAt(0));

/** The text with the digits 0 to 9 in place of those of other scripts, as a keyboard of the user's language may write them. */
export const latinDigits = (text: string): string =>
  text.replace(/\p{Nd}/gu, (digit) => {
    const values = NATIVE_ZEROS.map((zero) => digit.charCodeAt(0) - zero);
    return String(values.find((value) => value >= 0 && value <= 9) ?? digit);
  });
