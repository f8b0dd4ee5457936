import { DOCUMENT, inject, Injectable } from '@angular/core';
import { ToastController } from '@ionic/angular/toast-controller';
import type { ToastOptions } from '@ionic/angular';
import { NetworkStatus } from '@sdk';
import { NETWORK_INFO_SERVICE } from '@src/config/sdk-tokens';
import { newestOnly } from '@src/util/newest-only';
import { concatMap, distinctUntilChanged, EMPTY, map, skip } from 'rxjs';
import { NavigationService } from './navigation.service';
import { TextService } from './text.service';

/** Tells the user when the connection is lost, and when it is back. */
@Injectable({ providedIn: 'root' })
export class NetworkAvailabilityToastService {
  private readonly networkInfoService = inject(NETWORK_INFO_SERVICE);
  private readonly texts = inject(TextService);
  private readonly toastController = inject(ToastController);
  private readonly document = inject(DOCUMENT);
  private readonly navigation = inject(NavigationService);
  private readonly beginChange = newestOnly();
  private toast?: HTMLIonToastElement;

  /** Watches for as long as the app runs; the state at this moment is no news. */
  init(): void {
    this.networkInfoService.networkStatus$
      .pipe(
        distinctUntilChanged(),
        skip(1),
        map((status) => ({ status, isOutdated: this.beginChange() })),
        // A toast takes a moment to rise. Of what changes meanwhile, only the last is still true.
        concatMap(({ status, isOutdated }) => (isOutdated() ? EMPTY : this.show(status))),
      )
      .subscribe();
    this.navigation.leaving$.subscribe(() => this.closeOfflineToasts());
  }

  /** Those of the screens too. The next screen has its own words for what it can't do offline, and needs the room. */
  private closeOfflineToasts(): void {
    const toasts = this.document.querySelectorAll<HTMLIonToastElement>('ion-toast.toastHeader');
    for (const toast of toasts) void toast.dismiss();
  }

  private show(status: NetworkStatus): Promise<void> {
    return status === NetworkStatus.ONLINE ? this.showOnlineToast() : this.showOfflineToast();
  }

  private showOnlineToast(): Promise<void> {
    return this.openNetworkToast({
      message: this.texts.translateMessage('INTERNET_AVAILABLE'),
      cssClass: ['online', 'toastForOnline'],
    });
  }

  private showOfflineToast(): Promise<void> {
    return this.openNetworkToast({
      message: this.texts.translateMessage('NO_INTERNET_TITLE'),
      cssClass: ['toastHeader', 'offline'],
      buttons: [{ text: 'X', role: 'cancel' }],
    });
  }

  /** Takes the place of the toast before it, which may tell the opposite. */
  private async openNetworkToast(options: ToastOptions): Promise<void> {
    await this.toast?.dismiss();
    this.toast = await this.toastController.create({ duration: 3000, position: 'top', ...options });
    await this.toast.present();
  }
}
