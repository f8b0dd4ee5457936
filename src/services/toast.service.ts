import { inject, Injectable } from '@angular/core';
import { ToastController } from '@ionic/angular/toast-controller';
import { TranslateService } from '@ngx-translate/core';
import type { KeyOrText } from '@src/texts';

interface ToastLook {
  cssClass?: string;
  /** In milliseconds. */
  duration?: number;
  position?: 'top' | 'bottom';
  /** A button beside the message. */
  action?: { text: string; run: () => void };
}

/** Short messages over the page, which close by themselves. */
@Injectable({ providedIn: 'root' })
export class ToastService {
  private readonly translate = inject(TranslateService);
  private readonly toasts = inject(ToastController);

  /** Shows a text, or the translation of a key. */
  showToast<Text extends string>(translationKey: KeyOrText<Text>, { action, ...look }: ToastLook = {}): void {
    this.translate.get(translationKey).subscribe(async (message: string) => {
      const buttons = action && [{ text: action.text, handler: action.run }];
      const toast = await this.toasts.create({ message, duration: 3000, position: 'bottom', buttons, ...look });
      await toast.present();
    });
  }
}
