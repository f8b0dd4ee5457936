/*
 * Shows questions with their answers and gathers what the user says about the open one.
 * Initialisation writes the app's name into the texts and hands them to the signals. Each action
 * then builds a record from the entry's texts and emits it through its own output; feedback is
 * posted to the parent window before that, while opening and closing is only emitted. The feedback
 * flags and the comment are shared by all entries, so every toggle has to clear them.
 */
import { ChangeDetectionStrategy, Component, input, type OnInit, output, signal } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { staticData } from '../samples';
import { IconComponent } from '../shared/icon.component';
import type { CardClickEvent, FaqAction, FaqDocument, FaqEntry } from '../types';

const PLACEHOLDER = '{{APP_NAME}}';

/** Questions that open one at a time. What the user says about an answer is also posted to the enclosing window. */
@Component({
  selector: 'qv-faq',
  imports: [FormsModule, IconComponent],
  templateUrl: './faq.component.html',
  styleUrl: './faq.component.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class FaqComponent implements OnInit {
  /** Taken once, at the start, when the app's name is written into its entries. */
  readonly data = input<FaqDocument>(staticData);
  readonly appName = input('');
  /** An enclosing page of any other origin gets no messages; with "", none does. */
  readonly parentOrigin = input(location.origin);
  readonly toggleGroupEvent = output<CardClickEvent<FaqAction>>();
  readonly yesClickedEvent = output<CardClickEvent<FaqAction>>();
  readonly noClickedEvent = output<CardClickEvent<FaqAction>>();
  readonly submitClickedEvent = output<CardClickEvent<FaqAction>>();

  protected readonly constants = signal<FaqDocument['constants']>({});
  protected readonly faqs = signal<FaqEntry[]>([]);
  protected readonly isYesClicked = signal(false);
  protected readonly isNoClicked = signal(false);
  protected readonly isSubmitted = signal(false);
  protected readonly textValue = signal('');
  /**
   * The index of the open entry. Closed is `undefined` and not 0, which is the first entry.
   */
  private readonly shownGroup = signal<number | undefined>(undefined);

  ngOnInit() {
    const { constants, faqs } = this.data();
    // As a function, so that a "$" in the name is no pattern.
    const named = (text: string) => text.replace(PLACEHOLDER, () => this.appName());
    // Writes into the entries themselves, because `record` later reads its texts from `data()` and
    // must report them as the user saw them.
    for (const entry of faqs) {
      entry.topic = named(entry.topic);
      entry.description = named(entry.description);
    }
    this.constants.set(constants);
    this.faqs.set(faqs);
  }

  protected isGroupShown(index: number) {
    return this.shownGroup() === index;
  }

  protected toggleGroup(index: number, event: Event) {
    // Without this reset, the next entry would open with the thanks or the half-written comment of
    // the one before.
    for (const flag of [this.isYesClicked, this.isNoClicked, this.isSubmitted]) flag.set(false);
    this.textValue.set('');
    // Has to be read before `shownGroup` is set, or the answer would be reversed. With entry 2
    // open, a tap on 2 closes it and reports `false`; a tap on 3 moves straight there and reports
    // `true`.
    const isOpened = !this.isGroupShown(index);
    this.shownGroup.set(isOpened ? index : undefined);
    this.toggleGroupEvent.emit({ event, data: { ...this.record('toggle-clicked', index), isOpened } });
  }

  protected yesClicked(index: number, event: Event) {
    this.isYesClicked.set(true);
    this.yesClickedEvent.emit({ event, data: this.post(this.record('yes-clicked', index)) });
  }

  protected noClicked(index: number, event: Event) {
    this.isNoClicked.set(true);
    this.noClickedEvent.emit({ event, data: this.post(this.record('no-clicked', index)) });
  }

  protected submitClicked(knowMoreText: string, index: number, event: Event) {
    this.isSubmitted.set(true);
    // The argument is worked out first, so the message to the parent window is sent before the
    // output emits.
    this.submitClickedEvent.emit({ event, data: this.post(this.record('submit-clicked', index, { knowMoreText })) });
    this.textValue.set('');
  }

  /**
   * `position` is the index in the caller's list. Without a comment the spread adds nothing, so
   * `knowMoreText` is present only in records of a submission.
   */
  private record(action: FaqAction['action'], position: number, comment?: { knowMoreText: string }): FaqAction {
    const { topic, description } = this.data().faqs[position];
    return { action, position, value: { topic, description, ...comment } };
  }

  /**
   * The browser delivers the message only if the parent's origin matches the target. In a page
   * that is not framed, `window.parent` is the window itself, so its own listeners get the
   * message. Returning the record lets the callers post and emit the same object.
   */
  private post(record: FaqAction) {
    if (this.parentOrigin()) window.parent.postMessage(record, this.parentOrigin());
    return record;
  }
}
