/*
 * Makes the player's widgets available through one import. The child item is left out, because the
 * toc item imports it itself.
 */
import { NgModule } from '@angular/core';
import { PlayerActionsComponent } from './player-actions.component';
import { PlayerTocComponent } from './player-toc.component';
import { TocItemComponent } from './toc-item.component';

const WIDGETS = [PlayerActionsComponent, PlayerTocComponent, TocItemComponent];

@NgModule({ imports: WIDGETS, exports: WIDGETS })
export class ContentDetailsModule {}
