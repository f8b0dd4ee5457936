import { BrowserPlatformLocation } from '@angular/common';
import { Injectable } from '@angular/core';
import { enterPage, returnTo } from '@platform/back-button';
import type { PageState } from '@src/services/navigation.service';

/** The browser's history, in which a step is one of the app's pages, whatever a lesson in a frame has added to it. */
@Injectable()
export class PageHistory extends BrowserPlatformLocation {
  override historyGo(steps = 0): void {
    const { trail = [] }: PageState = this.getState() ?? {};
    const page = steps < 0 && trail.at(steps);
    if (page) returnTo({ url: page.url, state: { ...page.state, trail: trail.slice(0, steps) } }, -steps);
    else super.historyGo(steps);
  }

  override pushState(state: unknown, title: string, url: string): void {
    enterPage('pushState', state, title, url);
  }

  override replaceState(state: unknown, title: string, url: string): void {
    enterPage('replaceState', state, title, url);
  }
}
