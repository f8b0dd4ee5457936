import type { PlayerUser, PlayerUserRequest } from '@platform/player/types';
import { computed, signal } from '@preact/signals';
import { EventBus } from '../../core/event-bus';
import { GlobalContext } from '../../core/global-context';
import { content, currentUser, getCurrentStageId, lessonStageId, userList } from '../../core/state';
import { AppLables } from '../../core/texts';
import { contentService } from '../../host/content-service';
import { getPreviewMode } from '../../host/page';
import { TelemetryService } from '../../telemetry/telemetry-service';
import { reportFailure } from '../failure';

/**
 * Hands the content to another user of the phone: what both user switchers do behind their layouts. The current user and
 * the list are the page's own, so whoever asks for them, by an event or not, finds them up to date.
 */
export class UserSwitcher {
  readonly isOpen = signal(false);
  /** Nobody, until a card is tapped. */
  readonly selectedUser = signal<PlayerUser | undefined>(undefined);
  readonly markedUid = computed(() => (this.selectedUser.value ?? currentUser.value)?.uid);
  /** The users that were switched to, the latest first. */
  private recentUids: string[] = [];
  /** Opened after the content's end: there is no play to interrupt. */
  private logPEEvent = false;

  /** `idPrefix`: how the telemetry ids of its controls begin. */
  constructor(private readonly idPrefix: string) {}

  async loadUsers(request?: Partial<PlayerUserRequest>): Promise<void> {
    try {
      const user = (currentUser.value ??= named(await contentService.getCurrentUser()));
      const users = await contentService.getAllUserProfile(request);
      this.list(users?.length ? users.map(named) : [user]);
    } catch (error) {
      console.error('The users could not be loaded', error);
    }
  }

  open(logPEEvent = false): void {
    if (this.isOpen.value) return;
    this.logPEEvent = logPEEvent;
    this.log(`${this.idPrefix}_popup_open`);
    this.selectedUser.value = undefined;
    this.isOpen.value = true;
  }

  close(): void {
    this.isOpen.value = false;
  }

  selectUser(user: PlayerUser): void {
    this.log(user.uid);
    this.selectedUser.value = user;
  }

  /** Starts the content again, for the picked user if there is one. */
  async replayContent(): Promise<void> {
    this.log(`${this.idPrefix}_replayContent`);
    this.close();
    const user = this.selectedUser.value;
    if (user && !(await this.switchTo(user))) return;
    const callback = () => {
      if (user) this.reportUser(user);
      EventBus.dispatch('renderer:endpage:hide');
      EventBus.dispatch('renderer:content:replay');
    };
    EventBus.dispatch('renderer:content:close', undefined, { callback });
  }

  /** Lets the picked user go on where the content stands. */
  async continueContent(): Promise<void> {
    this.log(`${this.idPrefix}_continue`);
    this.close();
    const user = this.selectedUser.value;
    if (!user || !(await this.switchTo(user))) return;
    EventBus.dispatch('renderer:telemetry:end');
    this.reportUser(user);
    const stageid = lessonStageId();
    const { identifier, pkgVersion } = content.value;
    if (stageid) TelemetryService.start(identifier, pkgVersion || '1.0', { stageid, mode: getPreviewMode() });
  }

  /** False when the app refuses: the user before stays. */
  private async switchTo(user: PlayerUser): Promise<boolean> {
    try {
      await contentService.setUser(user.uid);
    } catch (error) {
      reportFailure(error);
      return false;
    }
    // Recordings and scores are filed under the context's user.
    GlobalContext.user = currentUser.value = user;
    this.recentUids = [user.uid, ...this.recentUids.filter((uid) => uid !== user.uid)];
    this.list(userList.value);
    if (!this.logPEEvent) TelemetryService.interrupt('SWITCH', getCurrentStageId());
    return true;
  }

  private list(users: PlayerUser[]): void {
    const rank = ({ uid }: PlayerUser) => [...this.recentUids, uid].indexOf(uid);
    userList.value = users.toSorted((a, b) => rank(a) - rank(b) || a.handle.localeCompare(b.handle));
  }

  private reportUser(user: PlayerUser): void {
    TelemetryService.setUser({ ...user }, getCurrentStageId(), this.legacyEventId());
  }

  private log(id: string): void {
    TelemetryService.interact('TOUCH', id, 'TOUCH', { stageId: getCurrentStageId() }, this.legacyEventId());
  }

  private legacyEventId(): string | undefined {
    return this.logPEEvent ? 'PE_INTERACT' : undefined;
  }
}

const named = (user: PlayerUser): PlayerUser =>
  user.handle ? user : { ...user, handle: AppLables.anonymousUserName, grade: ['Class 0'] };
