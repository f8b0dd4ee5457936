import {
  afterNextRender,
  ChangeDetectionStrategy,
  Component,
  type ElementRef,
  input,
  output,
  viewChild,
} from '@angular/core';
import { defaultModalContent } from '../samples';
import type { Maybe, ModalContent } from '../types';

/** Asks for a choice, above everything else, for as long as its caller places it. */
@Component({
  selector: 'qv-confirmation-modal',
  templateUrl: './confirmation-modal.component.html',
  styleUrl: './confirmation-modal.component.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ConfirmationModalComponent {
  readonly data = input<Maybe<ModalContent>>(defaultModalContent);
  /** The tapped button's `action`; nothing for the close control and Escape. */
  readonly action = output<string | undefined>();

  private readonly dialog = viewChild.required<ElementRef<HTMLDialogElement>>('dialog');

  constructor() {
    afterNextRender(() => this.dialog().nativeElement.showModal());
  }

  protected modalActionHandler(data?: string) {
    this.action.emit(data);
  }
}
