/*
 * Shows a plain page of text about the app, with the state's name filled in and the common footer
 * below. The text is written in the template instead of being translated, so the article carries
 * its own language and direction. The name is read from a signal, which redraws the page under
 * OnPush when it changes.
 */
import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { AppHeaderService } from '@src/services/app-header.service';
import { stateNameSignal } from '@src/util/app-name-signal';
import { RqFooterComponent } from '../components/rq-footer/rq-footer.component';

/** Introduces the state's edition of the app, in English whatever the app's language. */
@Component({
  selector: 'app-rq-about',
  imports: [IonContent, RqFooterComponent],
  template: `
    <ion-content>
      <article lang="en" dir="ltr" tabindex="0">
        <h1>Kelmira {{ state() }} Self Learning App</h1>
        <p>
          The Department of School Education of {{ state() }} has had this app made for everybody in the state who
          learns or teaches. It offers short lessons, videos and exercises that go with the textbooks. Students and
          parents can use all of them without signing in.
        </p>
        <app-rq-footer />
      </article>
    </ion-content>
  `,
  styles: `
    article {
      display: flex;
      flex-direction: column;
      gap: 16px;
      min-height: 100%;
      padding: 24px 16px 8px;
      line-height: 1.5;
    }

    h1 {
      font-size: var(--size-18);
      font-weight: 700;
      text-align: center;
    }

    p {
      flex: 1;
      font-size: var(--size-16);
      hyphens: auto;
      text-align: justify;
    }
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class RqAboutPage {
  private readonly header = inject(AppHeaderService);
  protected readonly state = stateNameSignal();

  /**
   * Ionic calls this each time the page is about to be shown, also when it was kept in the outlet
   * and the user returns to it. ngOnInit would run only once, and leave the header as another
   * screen had set it.
   */
  ionViewWillEnter(): void {
    this.header.showHeaderWithBackButton();
  }
}
