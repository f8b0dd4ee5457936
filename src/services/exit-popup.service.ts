import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { backButton, BackPriority } from '@platform/back-button';
import { exitApp } from '@platform/lifecycle';
import { type Environment, InteractSubtype, InteractType, type PageId } from '@src/app/constants';
import type { TextKey } from '@src/texts';
import { oneAtATime } from '@src/util/one-at-a-time';
import { LoaderService } from './loader.service';
import { PopoverService, type Shown } from './popover.service';
import { TelemetryGeneratorService } from './telemetry-generator.service';

type Answer = { isLeftButtonClicked: boolean | null } | undefined;

/** Asks whether to leave the app, and leaves it. */
@Injectable({ providedIn: 'root' })
export class ExitPopupService {
  private readonly loaders = inject(LoaderService);
  private readonly popovers = inject(PopoverService);
  private readonly translate = inject(TranslateService);
  private readonly telemetry = inject(TelemetryGeneratorService);
  private open?: Promise<Shown<Answer>>;

  /** Closes the app when all is stored. Whoever goes back before stays. */
  readonly leave = oneAtATime(async () => {
    const stay = new AbortController();
    // From the first moment on, while there is no loader yet.
    const stop = backButton.subscribeWithPriority(BackPriority.POPUP, () => stay.abort());
    await this.loaders.withLoader(exitApp(stay.signal)).finally(stop);
  });

  /** Settles when the user has answered. A second call closes the question that is still open. */
  async ask(pageId: PageId, environment: Environment, isNavBack: boolean): Promise<void> {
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
      void this.leave();
      this.telemetry.generateEndTelemetry('app', '', '', environment);
    }
    // A tap beside the question is no step back.
    if (answer) reportBack();
  }

  private async answer(): Promise<Answer> {
    this.open = this.present();
    try {
      const { closed } = await this.open;
      return await closed;
    } finally {
      this.open = undefined;
    }
  }

  private present(): Promise<Shown<Answer>> {
    const component = import('@src/app/components/popups/qv-generic-popover/qv-generic-popover.component').then(
      ({ QvGenericPopoverComponent }) => QvGenericPopoverComponent,
    );
    const text = (key: TextKey): string => this.translate.instant(key);
    return this.popovers.showPopover(component, {
      qvPopoverHeading: text('BACK_TO_EXIT'),
      qvPopoverMainTitle: '',
      actionsButtons: [
        { btntext: text('YES'), btnClass: 'qv-btn qv-btn-sm  qv-btn-outline-info' },
        { btntext: text('NO'), btnClass: 'popover-color' },
      ],
    });
  }
}
