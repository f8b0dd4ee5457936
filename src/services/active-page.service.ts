/*
 * Turns a router address into the page name for telemetry. Tabs are looked up first, then the
 * screens in their order, and whatever fits neither is the home page.
 */
import { inject, Injectable } from '@angular/core';
import { Router } from '@angular/router';
import { PageId, RouterLinks } from '@src/app/constants';

const TABS: Record<string, PageId> = {
  [RouterLinks.LIBRARY_TAB]: PageId.LIBRARY,
  [RouterLinks.COURSE_TAB]: PageId.COURSES,
  [RouterLinks.PROFILE_TAB]: PageId.PROFILE,
  [RouterLinks.GUEST_PROFILE_TAB]: PageId.GUEST_PROFILE,
  [RouterLinks.DOWNLOAD_TAB]: PageId.DOWNLOADS,
};

/** The first path that an address contains decides. */
const SCREENS = [
  [RouterLinks.COLLECTION_DETAIL_QRX, PageId.COLLECTION_DETAIL],
  [RouterLinks.CONTENT_DETAILS, PageId.CONTENT_DETAIL],
  [RouterLinks.QRCODERESULT, PageId.ZORV_CODE_SCAN_RESULT],
  [RouterLinks.COLLECTION_DETAILS, PageId.COLLECTION_DETAIL],
  [RouterLinks.ENROLLED_COURSE_DETAILS, PageId.COURSE_DETAIL],
  [RouterLinks.ACTIVE_DOWNLOADS, PageId.ACTIVE_DOWNLOADS],
  [RouterLinks.COURSE_BATCHES, PageId.COURSE_BATCHES],
  [RouterLinks.DISTRICT_MAPPING, PageId.DISTRICT_MAPPING],
] as const;

@Injectable({ providedIn: 'root' })
export class ActivePageService {
  private readonly router = inject(Router);

  /** The telemetry's name for the screen in front. */
  currentPageId(): PageId {
    return this.computePageId(this.router.url);
  }

  /** The telemetry's name for the screen at a route's address. */
  computePageId(url: string): PageId {
    // A tab has to equal the whole address, while a screen's path may stand anywhere in it.
    // `/enrolled-course-details/course-batches` contains two listed paths and gives
    // `course-detail`, as that entry comes first.
    return TABS[url] ?? SCREENS.find(([path]) => url.includes(path))?.[1] ?? PageId.HOME;
  }
}
