import { inject, Injectable, Injector } from '@angular/core';
import { ContentEventType, EventNamespace } from '@sdk';
import { EVENTS_BUS_SERVICE } from '@src/config/sdk-tokens';
import { oneAtATime } from '@src/util/one-at-a-time';

/** Tells of a download that has found no room. The screen that has ordered it may be long gone by then. */
@Injectable({ providedIn: 'root' })
export class FullStorageService {
  private readonly sdkEvents = inject(EVENTS_BUS_SERVICE);
  private readonly injector = inject(Injector);

  follow(): void {
    this.sdkEvents.events(EventNamespace.CONTENT).subscribe(({ type }) => {
      if (type === ContentEventType.IMPORT_OUT_OF_SPACE) void this.tell();
    });
  }

  /** The lessons of a book fail one after the other: one notice is enough. */
  private readonly tell = oneAtATime(async () => {
    const { LowSpaceService } = await import('../download-manager/low-space.service');
    await this.injector.get(LowSpaceService).tellOfFullStorage();
  });
}
