import { TitleCasePipe } from '@angular/common';
import { ChangeDetectionStrategy, Component, computed, input } from '@angular/core';

const letters = new Intl.Segmenter(undefined, { granularity: 'grapheme' });

/** The first letter of a name in a circle, in a colour of the name's own. */
@Component({
  selector: 'app-profile-avatar',
  imports: [TitleCasePipe],
  template: `
    <div class="profile-avatar" [class.profileAvatar]="isStateUser()" [style.color]="bgColor()" aria-hidden="true">
      {{ initial() | titlecase }}
    </div>
  `,
  styleUrl: './profile-avatar.component.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ProfileAvatarComponent {
  readonly username = input<string | null>('');
  /** The state has confirmed who the user is. */
  readonly isStateUser = input(false);

  readonly initial = computed(() => [...letters.segment(this.username()?.trim() ?? '')][0]?.segment ?? '');
  readonly bgColor = computed(() => (this.initial() ? stringToColor(this.username()!.toLowerCase()) : null));
}

/** The same text has the same colour on every device. */
function stringToColor(text: string): string {
  let hash = 0;
  for (let i = 0; i < text.length; i++) hash = Math.imul(hash, 31) + text.charCodeAt(i);
  const bytes = [hash, hash >> 8, hash >> 16].map((part) => (part & 0xff).toString(16).padStart(2, '0'));
  return `#${bytes.join('')}`;
}
