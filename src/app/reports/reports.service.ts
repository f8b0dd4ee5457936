import { inject, Injectable } from '@angular/core';
import { saveTextToDownloads } from '@platform/sharing';
import { DEVICE_INFO } from '@src/config/sdk-tokens';
import { LoaderService } from '@src/services/loader.service';
import { TextService } from '@src/services/text.service';
import { ToastService } from '@src/services/toast.service';
import { LocalUsersService } from '@src/services/user-groups/local-users.service';
import { doubleTapOver } from '@src/util/one-at-a-time';
import { firstValueFrom, isObservable, type Observable } from 'rxjs';
import type { GroupMembers } from './nav-state';
import type { Export } from './report-csv';

/** Without it, spreadsheets don't read the file as UTF-8, and garble every name in an Indian script. */
const BYTE_ORDER_MARK = '\ufeff';

/** How the screens of the reports read their data and hand out their files. A failure is told to the user. */
@Injectable({ providedIn: 'root' })
export class ReportsService {
  private readonly loaders = inject(LoaderService);
  private readonly texts = inject(TextService);
  private readonly toasts = inject(ToastService);
  private readonly deviceInfo = inject(DEVICE_INFO);
  private readonly localUsers = inject(LocalUsersService);

  /** Waits under a loader. Answers nothing when it has failed. */
  async load<T>(work: Observable<T> | Promise<T>): Promise<T | undefined> {
    try {
      return await this.loaders.withLoader(isObservable(work) ? firstValueFrom(work) : work);
    } catch (error) {
      this.fail(error);
      return undefined;
    }
  }

  /** As they are now: a file may bring new ones while a report is open. */
  async membersOf(group: GroupMembers['group']): Promise<GroupMembers> {
    const members = await this.localUsers.users(group.gid);
    const users = Object.fromEntries(members.map(({ uid, handle }) => [uid, handle]));
    return { group, uids: members.map(({ uid }) => uid), users };
  }

  /** Puts the report of a user or a group into the downloads, and says under which name. */
  async download(ownerId: string, contentId: string, convertToCSV: (made: Export) => string): Promise<void> {
    try {
      const made = { deviceId: this.deviceInfo.getDeviceID(), expTime: Date.now() };
      const name = `${made.deviceId}_${ownerId}_${contentId}_${made.expTime}.csv`;
      await saveTextToDownloads(name, BYTE_ORDER_MARK + convertToCSV(made), 'text/csv');
      this.toasts.showToast(this.texts.translateMessage('CSV_DOWNLOAD_SUCCESS', name), { cssClass: 'custom-toast' });
      await doubleTapOver();
    } catch (error) {
      this.fail(error);
    }
  }

  private fail(error: unknown): void {
    console.error('A report has failed', error);
    this.toasts.showToast('SOMETHING_WENT_WRONG');
  }
}
