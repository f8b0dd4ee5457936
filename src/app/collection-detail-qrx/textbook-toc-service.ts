import { Injectable, signal } from '@angular/core';
import type { Content } from '@sdk';

/** A place in a book. */
export interface TextbookIds {
  /** The unit or lesson to scroll to. */
  contentId?: string;
  /** The top-level unit that holds it. */
  rootUnitId?: string;
  /** The unit itself, when one was chosen on the contents page. */
  unit?: Content;
}

/** Hands the place that the user has chosen to the screen below: going back carries no state. */
@Injectable({ providedIn: 'root' })
export class TextbookTocService {
  private readonly chosen = signal<TextbookIds>({});
  readonly textbookIds = this.chosen.asReadonly();

  setTextbookIds(textbookIds: TextbookIds): void {
    this.chosen.set(textbookIds);
  }

  resetTextbookIds(): void {
    this.chosen.set({});
  }
}
