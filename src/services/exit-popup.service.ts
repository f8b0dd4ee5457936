import { inject, Injectable } from '@angular/core';
import { PopoverController } from '@ionic/angular/popover-controller';
import { TranslateService } from '@ngx-translate/core';
import { exitApp } from '@platform/lifecycle';
import { InteractSubtype, InteractType } from '@src/app/constants';
import { TelemetryGeneratorService } from './telemetry-generator.service';

/** Asks whether to leave the app. */
@Injectable({ providedIn: 'root' })
export class ExitPopupService {
  private readonly popovers = inject(PopoverController);
  private readonly translate = inject(TranslateService);
  private readonly telemetry = inject(TelemetryGeneratorService);
  private open?: Promise<HTMLIonPopoverElement>;

  /** Settles when the user has answered. A second call closes the question that is still open. */
  async ask(pageId: string, environment: string, isNavBack: boolean): Promise<void> {
    const reportBack = () => this.telemetry.generateBackClickedTelemetry(pageId, environment, isNavBack);
    if (this.open) {
      reportBack();
      await (await this.open).dismiss();
      return;
    }
    const answer = await this.answer();
    const subtype = answer?.isLeftButtonClicked ? InteractSubtype.YES_CLICKED : InteractSubtype.NO_CLICKED;
    this.telemetry.generateInteractTelemetry(InteractType.TOUCH, subtype, environment, pageId);
    if (answer?.isLeftButtonClicked) {
      exitApp();
      this.telemetry.generateEndTelemetry('app', '', '', environment);
    }
    // A tap beside the question is no step back.
    if (answer) reportBack();
  }

  private async answer(): Promise<{ isLeftButtonClicked: boolean | null } | undefined> {
    try {
      this.open = this.present();
      const { data } = await (await this.open).onDidDismiss();
      return data;
    } finally {
      this.open = undefined;
    }
  }

  private async present(): Promise<HTMLIonPopoverElement> {
    const { QvGenericPopoverComponent } =
      await import('@src/app/components/popups/qv-generic-popover/qv-generic-popover.component');
    const popover = await this.popovers.create({
      component: QvGenericPopoverComponent,
      componentProps: {
        qvPopoverHeading: this.translate.instant('BACK_TO_EXIT'),
        qvPopoverMainTitle: '',
        actionsButtons: [
          { btntext: this.translate.instant('YES'), btnClass: 'qv-btn qv-btn-sm  qv-btn-outline-info' },
          { btntext: this.translate.instant('NO'), btnClass: 'popover-color' },
        ],
      },
      cssClass: 'qv-popover',
    });
    await popover.present();
    return popover;
  }
}
