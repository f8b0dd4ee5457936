import { ChangeDetectionStrategy, Component, computed, inject, input, output } from '@angular/core';
import { NgTemplateOutlet } from '@angular/common';
import { IonIcon } from '@ionic/angular/ion-icon';
import { type Group, type Profile, ProfileSource } from '@sdk';
import { USER_TYPE_LABELS } from '@src/app/profile/user-type-labels';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { TextService } from '@src/services/text.service';
import { addIcons } from 'ionicons';
import { arrowForward, ellipsisVertical } from 'ionicons/icons';
import { getGradeNameFromCode } from './labels';

addIcons({ arrowForward, ellipsisVertical });

/** A user or a group in a list: the name, and below it role and classes, or classes and size. */
@Component({
  selector: 'app-user-row',
  imports: [IonIcon, NgTemplateOutlet, TranslatePipe],
  templateUrl: './user-row.component.html',
  styleUrl: './user-row.component.scss',
  host: { '[class.outlined]': 'selected() && end() !== "checkbox"' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UserRowComponent {
  private readonly texts = inject(TextService);

  readonly record = input.required<Profile | Group>();
  /** What the row ends with. */
  readonly end = input<'menu' | 'arrow' | 'checkbox'>();
  /** Ticks the check box, or else outlines the row. Absent for a row that opens something. */
  readonly selected = input<boolean>();
  /** The active user or group. */
  readonly isCurrent = input(false);
  /** Of a check box. */
  readonly disabled = input(false);
  /** Leaves out the classes, and says nothing of a group without members. */
  readonly brief = input(false);

  readonly tapped = output();
  readonly menuTapped = output<Event>();

  protected readonly name = computed(() => {
    const record = this.record();
    return 'gid' in record ? record.name : record.handle;
  });

  protected readonly facts = computed(() => {
    const record = this.record();
    const classes = this.brief() ? '' : getGradeNameFromCode(record);
    const facts = 'gid' in record ? [classes, this.sizeOf(record)] : [this.roleOf(record), classes];
    return facts.filter(Boolean);
  });

  /** Of a signed-in user it isn't known: the device stores the same one for all. */
  private roleOf({ profileType, source }: Profile): string {
    const isKnown = source === ProfileSource.LOCAL && profileType in USER_TYPE_LABELS;
    return isKnown ? this.texts.translateMessage(USER_TYPE_LABELS[profileType]) : '';
  }

  private sizeOf({ profilesCount }: Group): string {
    if (!profilesCount) return this.brief() ? '' : this.texts.translateMessage('NO_USERS');
    return `${profilesCount} ${this.texts.translateMessage(profilesCount === 1 ? 'USER' : 'USERS')}`;
  }
}
