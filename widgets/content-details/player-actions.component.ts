/*
 * Draws one button for each action record and reports the tapped record together with its event.
 * The list is prepared once, at initialisation, before the first drawing. After that the drawn
 * list is computed from the caller's array with the fullscreen record added at the end, so this
 * button comes last wherever the caller had put it.
 */
import { ChangeDetectionStrategy, Component, computed, input, type OnInit, output, signal } from '@angular/core';
import { DEFAULT_BUTTON, spriteAddress } from '../constants';
import { ActionButtonType } from '../enums';
import type { CardClickEvent, Maybe, PlayerActionButton } from '../types';

/** What can be done with a content, and apart from that the fullscreen button. */
@Component({
  selector: 'qv-player-actions',
  template: `
    @for (button of buttons(); track $index) {
      <button
        type="button"
        [class.fullscreen]="button === fullscreenButton()"
        [disabled]="button.disabled"
        [attr.aria-label]="button.label || button.name"
        (click)="onButtonClick($event, button)"
      >
        @if (button.iconPath?.includes('#')) {
          <svg aria-hidden="true"><use [attr.href]="button.iconPath" /></svg>
        } @else if (button.iconPath) {
          <img alt="" [src]="button.iconPath" />
        }
        <span class="qv__ellipsis qv__ellipsis--two">{{ button.label }}</span>
      </button>
    }
  `,
  styleUrl: './player-actions.component.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class PlayerActionsComponent implements OnInit {
  /** Changed in place at the start: icons are filled in, and the fullscreen button is taken out. */
  readonly actionButtons = input<Maybe<PlayerActionButton[]>>([]);
  readonly buttonClick = output<CardClickEvent<PlayerActionButton>>();

  /**
   * Turns true only when the caller lists a fullscreen record; the default button is not drawn on
   * its own account.
   */
  private readonly showFullscreen = signal(false);
  protected readonly fullscreenButton = signal(DEFAULT_BUTTON);
  protected readonly buttons = computed(() => [
    ...(this.actionButtons() ?? []),
    ...(this.showFullscreen() ? [this.fullscreenButton()] : []),
  ]);

  ngOnInit() {
    const buttons = this.actionButtons() ?? [];
    // Walks a copy, because removing an entry from the list being walked would make the loop skip
    // the one after it.
    for (const button of [...buttons]) {
      // Fills any falsy path and keeps an icon of the caller's own. For `rate` the address ends in
      // `#rate`, and that `#` makes the template draw a sprite symbol instead of an image.
      button.iconPath ||= spriteAddress(button.name);
      if (button.name !== ActionButtonType.FULL_SCREEN) continue;
      this.showFullscreen.set(true);
      // Keeps the caller's object itself, so a tap reports that same record. With several
      // fullscreen records, the last one stays.
      this.fullscreenButton.set(button);
      buttons.splice(buttons.indexOf(button), 1);
    }
  }

  protected onButtonClick(event: Event, data: PlayerActionButton) {
    this.buttonClick.emit({ event, data });
  }
}
