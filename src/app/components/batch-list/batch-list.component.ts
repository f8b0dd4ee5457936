import { ChangeDetectionStrategy, Component, input, output } from '@angular/core';
import type { CourseBatch, EnrolledCourse } from '@sdk';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { BatchRowComponent } from '../batch-row/batch-row.component';

/** The batches of a course under grey bands: those of the user that have ended, the running ones, and those to come. */
@Component({
  selector: 'app-batch-list',
  imports: [BatchRowComponent, TranslatePipe],
  templateUrl: './batch-list.component.html',
  styles: `
    h2 {
      margin: 0;
      padding: 8px 16px;
      background: #efeff4;
      font-size: var(--size-14);
      font-weight: 700;
      text-align: start;
    }
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class BatchListComponent {
  readonly retired = input<readonly EnrolledCourse[]>([]);
  readonly ongoing = input.required<readonly CourseBatch[]>();
  readonly upcoming = input.required<readonly CourseBatch[]>();
  readonly enrolChosen = output<CourseBatch>();
  readonly resumeChosen = output<EnrolledCourse>();
}
