import { inject } from '@angular/core';
import { type Profile, TelemetryObject } from '@sdk';
import { Environment, InteractSubtype, InteractType, ObjectType, PageId } from '@src/app/constants';
import { AUTH_SERVICE } from '@src/config/sdk-tokens';
import { AppGlobalService } from '@src/services/app-global.service';
import { UnsentProgressService } from '@src/services/courses/unsent-progress.service';
import { Events } from '@src/services/events.service';
import { NavigationService } from '@src/services/navigation.service';
import { QuestionService } from '@src/services/question.service';
import { TextService } from '@src/services/text.service';
import { ToastService } from '@src/services/toast.service';
import { ProfileSwitchHandler } from '@src/services/user-groups/profile-switch-handler';
import { signedInUserId } from '@src/util/active-profile';
import { oneAtATime } from '@src/util/one-at-a-time';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { whileShown } from '@src/util/while-shown';
import type { PlayConfig } from '../content-details/nav-state';
import { UserActionsService } from './user-actions.service';

/** How the two screens differ. The servers know the spellings in their events as they are. */
const FROM_LIST = {
  pageId: PageId.USERS_GROUPS,
  objectType: ObjectType.USER,
  signedIn: 'signedin',
  yes: 'YES',
  toastTime: 1000,
  stepsToLesson: 1,
} as const;
const FROM_GROUP = {
  pageId: PageId.GROUP_DETAIL,
  objectType: 'user',
  signedIn: 'signed-in',
  yes: 'OKAY',
  toastTime: 3000,
  stepsToLesson: 2,
} as const;

/** What "Switch user" and "Play" do, in the list of all users and in that of a group. Make it while the page is created. */
export class UserSwitch {
  private readonly actions = inject(UserActionsService);
  private readonly appGlobal = inject(AppGlobalService);
  private readonly auth = inject(AUTH_SERVICE);
  private readonly texts = inject(TextService);
  private readonly toasts = inject(ToastService);
  private readonly events = inject(Events);
  private readonly handler = inject(ProfileSwitchHandler);
  private readonly navigation = inject(NavigationService);
  private readonly questions = inject(QuestionService);
  private readonly unsentProgress = inject(UnsentProgressService);
  private readonly telemetry = screenTelemetry(() => this.screen.pageId, Environment.USER);
  private readonly isShown = whileShown();

  /** With a `gid`, that group becomes the active one. */
  constructor(private readonly gid?: string) {}

  readonly switchAccountConfirmBox = oneAtATime(async (user: Profile) => {
    const { objectType, signedIn, yes } = this.screen;
    const isSignedIn = this.appGlobal.isUserLoggedIn();
    const values = {
      from: { uid: this.appGlobal.getCurrentUser()?.uid, type: isSignedIn ? signedIn : 'guest' },
      to: { uid: user.uid, type: 'guest' },
      ...(this.gid && { gid: this.gid }),
    };
    const details = { object: new TelemetryObject(user.uid, objectType, ''), values };
    this.telemetry.touched(InteractSubtype.SWITCH_USER_CLICKED);
    this.telemetry.touched(InteractSubtype.SWITCH_USER_INITIATE, details);

    const [heading, title] = ['SWITCH_ACCOUNT_CONFIRMATION', 'SIGNED_OUT_ACCOUNT_MESSAGE'] as const;
    if (isSignedIn && !(await this.questions.ask({ heading, title, yes, no: 'CANCEL' }))) return;
    // Her session may turn out to have ended: then nobody is left who could stay.
    if (isSignedIn && !(await this.unsentProgress.letGo()) && (await signedInUserId(this.auth))) return;
    if (!(await this.actions.attempt(this.activate(user, false)))) return;
    this.telemetry.interact(InteractType.OTHER, InteractSubtype.SWITCH_USER_SUCCESS, details);
    if (await this.actions.attempt(this.handler.switchUser(user))) this.announce(user);
  });

  readonly play = oneAtATime(async (user: Profile, playConfig: PlayConfig) => {
    if (!(await this.actions.attempt(this.activate(user, !this.gid)))) return;
    if (!this.gid) this.announce(user);
    // Back first, or the player would open above this screen.
    if (this.isShown()) await this.navigation.back(this.screen.stepsToLesson);
    this.events.publish('playConfig', { ...playConfig, selectedUser: user });
    // The lesson's page ends the switch after the play. Where there is none to take the user, it ends now.
    if (!this.appGlobal.getSelectedUser()) await this.actions.attempt(this.handler.switchUser(user));
  });

  private get screen() {
    return this.gid ? FROM_GROUP : FROM_LIST;
  }

  private async activate(user: Profile, keepSignIn: boolean): Promise<void> {
    const signedInId = this.appGlobal.getUserId();
    const signOut = signedInId && { object: new TelemetryObject(signedInId, 'user', '') };
    if (signOut) this.telemetry.touched(InteractSubtype.LOGOUT_INITIATE, signOut);
    await this.handler.setAsCurrentUser(user, { gid: this.gid, keepSignIn });
    if (signOut) this.telemetry.interact(InteractType.OTHER, InteractSubtype.LOGOUT_SUCCESS, signOut);
  }

  private announce({ handle }: Profile): void {
    const text = this.texts.translateMessage('SWITCHING_TO', handle);
    this.toasts.showToast(text, { duration: this.screen.toastTime });
  }
}
