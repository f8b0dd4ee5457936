import { inject, Injectable } from '@angular/core';
import type { Content, HierarchyInfo } from '@sdk';
import { CONTENT_SERVICE } from '@src/config/sdk-tokens';
import { firstValueFrom } from 'rxjs';

/** Finds the place of a lesson in a course on the device. */
@Injectable({ providedIn: 'root' })
export class ChildContentHandler {
  private readonly contents = inject(CONTENT_SERVICE);

  /** Answers the way from the course down to the lesson; nothing when either isn't there. A `level` of 0 has no limit. */
  async setChildContents(
    parentIdentifier: string,
    level: number,
    identifier: string,
  ): Promise<HierarchyInfo[] | undefined> {
    return firstValueFrom(this.contents.getChildContents({ contentId: parentIdentifier, level })).then(
      (course) => this.getContentHierarchyInfo(identifier, course),
      () => undefined,
    );
  }

  /** Of a lesson that stands in several places, the first. */
  getContentHierarchyInfo(identifier: string, { children = [] }: Content): HierarchyInfo[] | undefined {
    for (const child of children) {
      if (child.identifier === identifier) return child.hierarchyInfo;
      const below = this.getContentHierarchyInfo(identifier, child);
      if (below) return below;
    }
    return undefined;
  }
}
