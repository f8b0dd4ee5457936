import { Injectable } from '@angular/core';
import { ProfileType } from '@sdk';
import type { TextKey } from '@src/texts';

/** One tab of the bottom bar. */
export interface TabConfig {
  /** The tab's route below "tabs". */
  root: string;
  icon: string;
  /** Empty for the scanner. */
  label: TextKey | '';
  /** The bar shows the tabs in this order. */
  index: number;
  disabled?: boolean;
  /** Of a disabled tab: it will come with a later release. */
  availableLater?: boolean;
}

export const LIBRARY_TAB: TabConfig = {
  root: 'resources',
  icon: 'resources',
  label: 'LIBRARY_BNAV',
  index: 1,
};
export const COURSE_TAB: TabConfig = { root: 'courses', icon: 'courses', label: 'COURSES_BNAV', index: 2 };
export const SCANNER_TAB: TabConfig = { root: '', icon: 'qrscanner', label: '', index: 3 };
export const DOWNLOADS_TAB: TabConfig = {
  root: 'download-manager',
  icon: 'downloads',
  label: 'DOWNLOAD_BNAV',
  index: 4,
};
export const GUEST_PROFILE_TAB: TabConfig = { root: 'guest-profile', icon: 'profile', label: 'PROFILE_BNAV', index: 5 };
export const PROFILE_TAB: TabConfig = { root: 'profile', icon: 'profile', label: 'PROFILE_BNAV', index: 5 };

export const GUEST_TEACHER_TABS: readonly TabConfig[] = [LIBRARY_TAB, COURSE_TAB, DOWNLOADS_TAB, GUEST_PROFILE_TAB];
export const GUEST_STUDENT_TABS = GUEST_TEACHER_TABS;
export const LOGIN_TEACHER_TABS: readonly TabConfig[] = [LIBRARY_TAB, COURSE_TAB, DOWNLOADS_TAB, PROFILE_TAB];

/** Holds the tabs of the bottom bar, which reads them when it is shown and on the topic "UPDATE_TABS". */
@Injectable({ providedIn: 'root' })
export class ContainerService {
  private tabs: readonly TabConfig[] = [];

  addTab(tab: TabConfig): void {
    this.tabs = [...this.tabs, tab].sort((a, b) => a.index - b.index);
  }

  /** In the order of the bar. */
  getAllTabs(): readonly TabConfig[] {
    return this.tabs;
  }

  removeAllTabs(): void {
    this.tabs = [];
  }
}

/** The tabs of a guest, by the kind of user. */
export const guestTabsOf = (type?: string): readonly TabConfig[] =>
  type === ProfileType.STUDENT ? GUEST_STUDENT_TABS : GUEST_TEACHER_TABS;

/** Installs a tab set in place of the one that is shown. */
export function initTabs(container: ContainerService, tabs: readonly TabConfig[] = []): void {
  container.removeAllTabs();
  for (const tab of tabs) container.addTab(tab);
}
