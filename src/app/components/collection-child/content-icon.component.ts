import { ChangeDetectionStrategy, Component, computed, inject, input, linkedSignal } from '@angular/core';
import type { Content } from '@sdk';
import { NetworkService } from '@src/services/network.service';
import { getContentImg } from '@src/util/content-image';
import { ContentUtil } from '@src/util/content-util';

/** The picture of a book or lesson; the app's own when it has none, or none that can be loaded now. */
@Component({
  selector: 'app-content-icon',
  template: `<img alt="" loading="lazy" [src]="address()" (load)="keep()" (error)="doWithout()" />`,
  styles: `
    :host,
    img {
      display: block;
    }

    img {
      width: 100%;
      height: 100%;
      background: var(--band);
      object-fit: cover;
    }
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ContentIconComponent {
  private readonly network = inject(NetworkService);

  readonly content = input<Content>();

  protected readonly defaultAppIcon = getContentImg({});
  private readonly ownPicture = computed(() => {
    const { contentData, basePath } = this.content() ?? {};
    const isOnline = this.network.networkInfo().isNetworkAvailable;
    const appIcon = ContentUtil.getAppIcon(contentData?.appIcon, basePath, isOnline);
    return getContentImg({ appIcon });
  });
  protected readonly address = linkedSignal(this.ownPicture);
  private lastShown = this.defaultAppIcon;

  protected keep(): void {
    this.lastShown = this.address();
  }

  /** The pictures of a book that has just been stored follow a moment later: until then, those of the server stay. */
  protected doWithout(): void {
    this.address.update((address) => (address === this.lastShown ? this.defaultAppIcon : this.lastShown));
  }
}
