/** What a reader sees of markup, with its lines and paragraphs as lines. */
export function plainText(markup: string): string {
  const lines = markup.replace(/ *(<br\b[^>]*>|<\/(?:p|div|li|h\d)>) */gi, '$1\n');
  return new DOMParser().parseFromString(lines, 'text/html').body.textContent;
}
