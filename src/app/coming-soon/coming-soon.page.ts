/*
 * Shows an empty page under a title from the route's data. Whether the route lies under the tabs
 * decides both the header and the handling of back.
 */
import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { IonContent } from '@ionic/angular/ion-content';
import { AppHeaderService } from '@src/services/app-header.service';
import { CommonUtilService } from '@src/services/common-util.service';
import { NavigationService } from '@src/services/navigation.service';
import { onBack } from '@src/util/on-back';

/** Stands in for a screen that the app doesn't have yet: a header with its title. */
@Component({
  selector: 'app-coming-soon',
  imports: [IonContent],
  template: `<ion-content />`,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ComingSoonPage {
  private readonly header = inject(AppHeaderService);
  private readonly commonUtil = inject(CommonUtilService);
  private readonly route = inject(ActivatedRoute);

  constructor() {
    const navigation = inject(NavigationService);
    // As a tab the page registers no back handler of its own; elsewhere it goes back one screen.
    if (!this.isTab()) onBack(() => void navigation.back());
  }

  ionViewWillEnter(): void {
    // Translated at each entry and not once, so the title follows a change of language.
    const title = this.commonUtil.translateMessage(this.route.snapshot.data['title']);
    if (this.isTab()) this.header.showHeaderWithHomeButton(['search'], title);
    else this.header.showHeaderWithBackButton([], title);
  }

  private isTab(): boolean {
    // Looks at the whole chain from the root down to this route, so "tabs" may be any ancestor.
    // The root has no `routeConfig`, hence the `?.`.
    return this.route.snapshot.pathFromRoot.some(({ routeConfig }) => routeConfig?.path === 'tabs');
  }
}
