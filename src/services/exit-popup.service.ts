import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { exitApp } from '@platform/lifecycle';
import { type Environment, InteractSubtype, InteractType, type PageId } from '@src/app/constants';
import type { TextKey } from '@src/texts';
import { NavigationService } from './navigation.service';
import { PopoverService, type Shown } from './popover.service';
import { TelemetryGeneratorService } from './telemetry-generator.service';

type Answer = { isLeftButtonClicked: boolean | null } | undefined;

/** Asks whether to leave the app. */
@Injectable({ providedIn: 'root' })
export class ExitPopupService {
  private readonly navigation = inject(NavigationService);
  private readonly popovers = inject(PopoverService);
  private readonly translate = inject(TranslateService);
  private readonly telemetry = inject(TelemetryGeneratorService);
  private open?: Promise<Shown<Answer>>;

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
      exitApp();
      this.telemetry.generateEndTelemetry('app', '', '', environment);
    }
    // A tap beside the question is no step back.
    if (answer) reportBack();
  }

  private async answer(): Promise<Answer> {
    const question = (this.open = this.present());
    // On a slow line it rises so late that the user may have gone on to another page.
    const close = () => void question.then((shown) => shown.dismiss()).catch(() => undefined);
    const leaving = this.navigation.leaving$.subscribe(close);
    try {
      return await (
        await question
      ).closed;
    } finally {
      leaving.unsubscribe();
      this.open = undefined;
    }
  }

  private async present(): Promise<Shown<Answer>> {
    const { QvGenericPopoverComponent } =
      await import('@src/app/components/popups/qv-generic-popover/qv-generic-popover.component');
    const text = (key: TextKey): string => this.translate.instant(key);
    return this.popovers.showPopover(QvGenericPopoverComponent, {
      qvPopoverHeading: text('BACK_TO_EXIT'),
      qvPopoverMainTitle: '',
      actionsButtons: [
        { btntext: text('YES'), btnClass: 'qv-btn qv-btn-sm  qv-btn-outline-info' },
        { btntext: text('NO'), btnClass: 'popover-color' },
      ],
    });
  }
}
