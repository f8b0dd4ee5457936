import { ChangeDetectionStrategy, Component } from '@angular/core';

/** The place beside a player where its caller puts a table of contents. */
@Component({
  selector: 'qv-player-toc',
  template: '<ng-content />',
  styles: ':host { display: block; }',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class PlayerTocComponent {}
