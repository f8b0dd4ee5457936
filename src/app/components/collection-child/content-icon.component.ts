import { ChangeDetectionStrategy, Component, computed, inject, input, linkedSignal } from '@angular/core';
import type { Content } from '@sdk';
import { CommonUtilService } from '@src/services/common-util.service';
import { ContentUtil } from '@src/util/content-util';

/** The picture of a book or lesson; the app's own when it has none, or none that can be loaded now. */
@Component({
  selector: 'app-content-icon',
  template: `<img alt="" loading="lazy" [src]="address()" (error)="address.set(defaultAppIcon)" />`,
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
  private readonly commonUtil = inject(CommonUtilService);

  readonly content = input<Content>();

  protected readonly defaultAppIcon = this.commonUtil.getContentImg({});
  private readonly ownPicture = computed(() => {
    const { contentData, basePath } = this.content() ?? {};
    const isOnline = this.commonUtil.networkInfo().isNetworkAvailable;
    const appIcon = ContentUtil.getAppIcon(contentData?.appIcon, basePath, isOnline);
    return this.commonUtil.getContentImg({ appIcon });
  });
  protected readonly address = linkedSignal(this.ownPicture);
}
