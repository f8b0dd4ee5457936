/** Reads the codes that are printed in textbooks. Inject it as optional: where there is none, screens offer what works without. */
export abstract class QuorvelQRScanner {
  /**
   * `source` is the page that asks; `showButton` offers to go on without a code. Answers the code's text, "skip" for that
   * button, or a text that begins with "cancel".
   */
  abstract startScanner(source: string, showButton?: boolean): Promise<string>;
  abstract stopScanner(): void;
}
