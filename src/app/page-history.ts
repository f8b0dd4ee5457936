import { BrowserPlatformLocation } from '@angular/common';
import { Injectable } from '@angular/core';
import { enterPage, goByPages } from '@platform/back-button';

/** The browser's history, in which a step is one of the app's pages, whatever a lesson in a frame has added to it. */
@Injectable()
export class PageHistory extends BrowserPlatformLocation {
  override historyGo(steps = 0): void {
    goByPages(steps);
  }

  override pushState(state: unknown, title: string, url: string): void {
    enterPage('pushState', state, title, url);
  }

  override replaceState(state: unknown, title: string, url: string): void {
    enterPage('replaceState', state, title, url);
  }
}
