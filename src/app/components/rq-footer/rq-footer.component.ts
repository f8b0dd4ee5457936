/*
 * Shows a fixed footer of two English lines around three pictures, with the state's name filled in
 * from a signal.
 */
import { ChangeDetectionStrategy, Component } from '@angular/core';
import { stateNameSignal } from '@src/util/app-name-signal';

/** Says which state's edition of the app this is. */
@Component({
  selector: 'app-rq-footer',
  template: `
    <p class="title" lang="en">Kelmira - {{ state() }} Self Learning App</p>
    <div class="pictures">
      <img src="assets/imgs/rq_portrait_1.svg" alt="" />
      <img src="assets/imgs/rq_logo.png" alt="" class="logo" />
      <img src="assets/imgs/rq_portrait_2.svg" alt="" />
    </div>
    <p lang="en">Department of School Education, {{ state() }}</p>
  `,
  styleUrl: './rq-footer.component.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class RqFooterComponent {
  /**
   * Both lines read this one signal, so they can't name different states.
   */
  protected readonly state = stateNameSignal();
}
