/** In characters. The end of a longer name is kept: it tells the kind of file. */
const LONGEST_NAME = 120;
/** Phones number their copies, and add an ending of their own to one that they don't know. */
const KIND_IN_NAME = /^(.*?)\.(vkar|vkpr|psa|zip)(?:\.(?:zip|bin)| ?\(\d+\))*$/i;
const KIND_IN_TYPE = /^application\/(vkar|vkpr|psa)$/;

/**
 * The sender chooses the name: only its last part counts, without the marks that would show it as another. It ends with the
 * kind of file, also when that stands elsewhere, as in "a.VKAR", "a.vkar.zip" and "a.vkar (1)", or only in the file's type.
 */
export function plainName({ name, type }: File): string {
  const last = name.replace(/^.*[/\\]/s, '').replace(/[\p{Cc}\p{Bidi_Control}]/gu, '');
  const short = /^\.*$/.test(last) ? 'file' : [...last].slice(-LONGEST_NAME).join('');
  const [, base = short, kind = KIND_IN_TYPE.exec(type)?.[1]] = KIND_IN_NAME.exec(short) ?? [];
  return kind ? `${base}.${kind.toLowerCase()}` : short;
}
