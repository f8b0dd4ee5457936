/*
 * Draws two text lines and a fixed run of card-shaped rows inside one element with the progressbar
 * role, so a screen reader meets a single translated label rather than a series of empty boxes. It
 * takes no inputs and keeps no state: whoever places it decides how long it stays.
 */
import { ChangeDetectionStrategy, Component } from '@angular/core';
import { SkeletonItemComponent } from '@src/app/components/skeleton-item/skeleton-item.component';
import { TranslatePipe } from '@src/pipes/translate.pipe';

/** Stands in for a list of results that is on its way. */
@Component({
  selector: 'app-result-placeholders',
  imports: [SkeletonItemComponent, TranslatePipe],
  template: `
    <div role="progressbar" [attr.aria-label]="'LOADING' | translate">
      <div class="lines p-16">
        <app-skeleton-item height="12px" width="75%" />
        <app-skeleton-item height="12px" width="40%" />
      </div>
      @for (row of rows; track $index) {
        <div class="qv-card reverse">
          <div class="lines">
            <app-skeleton-item height="12px" width="40%" />
            <app-skeleton-item height="12px" width="30%" />
          </div>
          <app-skeleton-item height="56px" />
        </div>
      }
    </div>
  `,
  styles: `
    .lines {
      display: grid;
      gap: 8px;
      align-content: center;
    }
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ResultPlaceholdersComponent {
  /**
   * Just the length counts. The entries are undefined, which is why the template tracks the rows
   * by index.
   */
  protected readonly rows = Array.from({ length: 14 });
}
