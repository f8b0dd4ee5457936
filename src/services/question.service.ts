import { inject, Injectable } from '@angular/core';
import type { PopoverIcon } from '@src/app/components/popups/popover-types';
import { QvPopoverComponent } from '@src/app/components/popups/qv-popover/qv-popover.component';
import type { TextKey } from '@src/texts';
import { PopoverService, type Shown } from './popover.service';
import { TextService } from './text.service';

/** A text by its key, alone or with what fills its placeholders. */
export type Phrase = TextKey | readonly [key: TextKey, fields: object | string | number];

export interface Question {
  heading: Phrase;
  title?: Phrase;
  /** Stands below the title. */
  note?: Phrase;
  text?: Phrase;
  /** As `text`, with its markup. */
  markup?: Phrase;
  icon?: PopoverIcon;
  /** A file of the app's pictures. It stands beside the texts, as for permissions. */
  picture?: string;
  tone?: 'primary' | 'info' | 'warning' | 'danger';
  yes: TextKey;
  /** A second button, which refuses. Without it, only the cross does. */
  no?: TextKey;
  /** The agreeing button comes first. */
  yesFirst?: boolean;
  /** What a user without a connection is told, who then can't agree. */
  needsInternet?: TextKey;
}

/** True for yes; false for the other button, or for the cross where there is none; nothing when it was closed otherwise. */
export type Answer = boolean | undefined;

/** How the popup differs from the others: more style classes, and options of the overlay. */
interface Look {
  cssClass?: string;
  showBackdrop?: boolean;
  backdropDismiss?: boolean;
}

/** More letters than these need a wider button beside a picture. */
const SHORT_LABEL = 10;

/** Asks the user a question that a yes or a no answers. */
@Injectable({ providedIn: 'root' })
export class QuestionService {
  private readonly popovers = inject(PopoverService);
  private readonly texts = inject(TextService);

  /** Settles with the answer. */
  async ask(question: Question, look?: Look): Promise<Answer> {
    return (await this.show(question, look)).closed;
  }

  /** Settles as soon as the question is shown. */
  async show(question: Question, { cssClass = '', ...options }: Look = {}): Promise<Shown<Answer>> {
    const { heading, title, note, text, markup, icon, picture, tone = 'info', no, yesFirst } = question;
    const yes = { btntext: this.say(question.yes), isInternetNeededMessage: question.needsInternet };
    const buttons = [{ ...yes, btnClass: picture ? 'popover-button-allow' : 'popover-color' }];
    if (no) buttons.splice(yesFirst ? 1 : 0, 0, this.refusal(no, !!picture));
    let isAgreed = false;
    const inputs = {
      qvPopoverHeading: this.say(heading),
      qvPopoverMainTitle: this.say(title),
      metaInfo: this.say(note),
      qvPopoverContent: this.say(text),
      qvPopoverHtmlContent: this.say(markup),
      icon,
      img: picture ? { path: `assets/imgs/${picture}` } : undefined,
      actionsButtons: buttons,
      handler: (tapped: string) => void (isAgreed = tapped === yes.btntext),
    };
    const overlay = { ...options, cssClass: `qv-popover ${tone} ${cssClass}`.trim() };
    const shown = await this.popovers.showPopover(QvPopoverComponent, inputs, overlay);
    const closed = shown.closed.then((result): Answer => {
      if (result?.canDelete) return isAgreed;
      return result && !no ? false : undefined;
    });
    return { ...shown, closed };
  }

  private refusal(key: TextKey, isBesidePicture: boolean) {
    const btntext = this.say(key);
    const wide = btntext.length > SHORT_LABEL ? '-longlength' : '';
    const btnClass = isBesidePicture ? `popover-button-cancel${wide}` : 'qv-btn qv-btn-sm qv-btn-outline-info';
    return { btntext, btnClass, isInternetNeededMessage: undefined };
  }

  private say(phrase?: Phrase): string {
    if (!phrase) return '';
    return typeof phrase === 'string' ? this.texts.translateMessage(phrase) : this.texts.translateMessage(...phrase);
  }
}
