/*
 * Turns the steps of the guest form into telemetry: opening it, changing a level, tapping save and
 * having saved. It remembers the selection that was reported last; changed compares with it and
 * then replaces it, so a change is reported once. Whether the user is new decides the subtypes for
 * opening and for success.
 */
import { inject } from '@angular/core';
import { type Profile, type ProfileType, TelemetryObject } from '@sdk';
import { Environment, InteractSubtype, InteractType, ObjectType, PageId } from '@src/app/constants';
import { AppGlobalService } from '@src/services/app-global.service';
import type { Selection } from '@src/util/framework-cascade';
import { screenTelemetry } from '@src/util/screen-telemetry';

/** The levels whose changes are reported, with their names in the events. */
const ATTRIBUTES = [
  ['board', 'board'],
  ['medium', 'medium'],
  ['grade', 'class'],
  ['subject', 'subject'],
] as const;

/** The events of the screen that makes or edits a guest. Make it while the page is created. */
export class GuestEditTelemetry {
  private readonly appGlobal = inject(AppGlobalService);
  private readonly telemetry = screenTelemetry(PageId.CREATE_USER, Environment.USER);
  /**
   * Starts as the profile the form is filled from, so restoring its values counts as no change.
   */
  private recorded: Selection;

  constructor(
    private readonly isNewUser: boolean,
    private readonly profile: Partial<Profile>,
  ) {
    this.recorded = profile;
  }

  opened(): void {
    const { CREATE_USER_INITIATED, EDIT_USER_INITIATED } = InteractSubtype;
    // A new user has no uid yet that the event could point to.
    const object = this.isNewUser ? undefined : new TelemetryObject(this.profile.uid ?? '', ObjectType.USER, '');
    this.telemetry.viewed({ object });
    this.telemetry.touched(this.isNewUser ? CREATE_USER_INITIATED : EDIT_USER_INITIATED);
  }

  /** Reports each level that differs from what was reported last. */
  changed(selection: Selection): void {
    for (const [level, name] of ATTRIBUTES) {
      const [before, now] = [this.recorded[level] ?? '', selection[level] ?? ''];
      // Compares as text: undefined and an empty array both become '', so they count as equal.
      // ['class6'] against ['class6', 'class7'] is 'class6' against 'class6,class7' and gets
      // reported.
      if (String(before) === String(now)) continue;
      this.appGlobal.generateAttributeChangeTelemetry({ [name]: before }, { [name]: now }, PageId.GUEST_PROFILE);
    }
    this.recorded = selection;
  }

  saveClicked(profile: Selection & { profileType: ProfileType }, isValid: boolean): void {
    const validation = isValid ? 'passed' : 'failed';
    this.appGlobal.generateSaveClickedTelemetry(profile, validation, PageId.EDIT_USER, InteractSubtype.SAVE_CLICKED);
  }

  saved(): void {
    if (this.isNewUser) this.telemetry.interact(InteractType.OTHER, InteractSubtype.CREATE_USER_SUCCESS);
    else this.telemetry.interact(InteractType.OTHER, InteractSubtype.EDIT_USER_SUCCESS, { pageId: PageId.EDIT_USER });
  }
}
