import { inject, Injectable } from '@angular/core';
import { type Group, type Profile, TelemetryObject } from '@sdk';
import { Environment, InteractSubtype, ObjectType, PageId, RouterLinks } from '@src/app/constants';
import { OverflowMenuComponent } from '@src/app/profile/overflow-menu/overflow-menu.component';
import { FullStorageService } from '@src/app/start-up/full-storage.service';
import { GROUP_SERVICE } from '@src/config/sdk-tokens';
import { LoaderService } from '@src/services/loader.service';
import { NavigationService } from '@src/services/navigation.service';
import { PopoverService } from '@src/services/popover.service';
import { QuestionService } from '@src/services/question.service';
import type { TextKey } from '@src/texts';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { firstValueFrom } from 'rxjs';

/** The entries of a menu in their order, each with what it does; false leaves one out. */
type Menu = Partial<Record<TextKey, (() => Promise<unknown>) | false>>;

/** What the screens of users and groups have in common: their menus and failures, and the ways between them. */
@Injectable({ providedIn: 'root' })
export class UserActionsService {
  private readonly groups = inject(GROUP_SERVICE);
  private readonly loaders = inject(LoaderService);
  private readonly fullStorage = inject(FullStorageService);
  private readonly navigation = inject(NavigationService);
  private readonly popovers = inject(PopoverService);
  private readonly questions = inject(QuestionService);
  private readonly telemetry = screenTelemetry(PageId.GROUPS, Environment.USER);

  /** Opens a menu at the tapped icon. */
  async showMenu(event: Event, menu: Menu): Promise<void> {
    const list = (Object.keys(menu) as TextKey[]).filter((entry) => menu[entry]);
    const options = { event, cssClass: 'user-popover' };
    const choice = await this.popovers.openPopover(OverflowMenuComponent, { list }, options);
    const action = choice && menu[choice.selectedItem];
    if (action) await action();
  }

  /** Waits under a loader, and answers whether the work was done. A failure says so. */
  async attempt(work: Promise<unknown>): Promise<boolean> {
    try {
      await this.loaders.withLoader(work);
      return true;
    } catch (error) {
      console.error('Users or groups were not read or written', error);
      this.fullStorage.explain(error, 'SOMETHING_WENT_WRONG');
      return false;
    }
  }

  /** Asks first. Answers whether the group is gone. */
  async deleteGroup({ gid, name }: Group, pageId: PageId): Promise<boolean> {
    const heading = ['GROUP_DELETE_CONFIRM', name] as const;
    const question = { heading, title: 'GROUP_DELETE_CONFIRM_MESSAGE', yes: 'YES', no: 'CANCEL' } as const;
    if (!(await this.questions.ask(question))) return false;
    const object = new TelemetryObject(gid, ObjectType.GROUP, '');
    this.telemetry.touched(InteractSubtype.DELETE_GROUP_INITIATE, { object, pageId });
    return this.attempt(firstValueFrom(this.groups.deleteGroup(gid)));
  }

  /** Opens the form for a new user, which offers the choices of the newest of these. */
  async createUser(others: readonly Profile[]): Promise<void> {
    const lastCreatedProfile = [...others].sort((a, b) => (a.createdAt ?? 0) - (b.createdAt ?? 0)).at(-1);
    await this.navigation.open('profile/guest-edit', { isNewUser: true, lastCreatedProfile });
  }

  /** Goes back from one of the screens below the users' screen; to that one when nothing lies below. */
  leave(steps = 1): Promise<void> {
    return this.navigation.back(steps, RouterLinks.USER_AND_GROUPS);
  }
}
