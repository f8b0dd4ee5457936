import { inject, Injectable } from '@angular/core';
import type { Content } from '@sdk';
import { getContentImg } from '@src/util/content-image';
import { ContentUtil } from '@src/util/content-util';
import { NetworkService } from '../network.service';

const OUT_OF_REACH = 'assets/imgs/ic_offline_white_sm.png';

interface Pictured {
  appIcon?: string;
  courseLogoUrl?: string;
  basePath?: string;
  isAvailableLocally?: boolean;
}

/** What the card of a content shows as the connection is now. It reads a signal: views and computed values follow it. */
@Injectable({ providedIn: 'root' })
export class CardPictureService {
  private readonly network = inject(NetworkService);

  /** On the device, or to be had from the server. */
  isInReach({ isAvailableLocally }: Pictured): boolean {
    return !!isAvailableLocally || this.isOnline();
  }

  of(record: Pictured): string {
    if (!this.isInReach(record)) return OUT_OF_REACH;
    const appIcon = ContentUtil.getAppIcon(record.appIcon, record.basePath, this.isOnline());
    return getContentImg({ courseLogoUrl: record.courseLogoUrl, appIcon });
  }

  ofContent({ contentData, basePath, isAvailableLocally }: Content): string {
    return this.of({ ...contentData, basePath, isAvailableLocally });
  }

  private isOnline(): boolean {
    return this.network.networkInfo().isNetworkAvailable;
  }
}
