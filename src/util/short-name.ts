const LONGEST = 30;

/** A name for a narrow place. It is cut between letters as a reader sees them: a vowel sign stays with its consonant. */
export function shortName(name = ''): string {
  if (name.length <= LONGEST) return name;
  const end = new Intl.Segmenter().segment(name).containing(LONGEST)?.index;
  return `${name.slice(0, end)}...`;
}
