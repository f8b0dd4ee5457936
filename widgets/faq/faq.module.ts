/*
 * Offers the standalone FAQ component to callers that import NgModules.
 */
import { NgModule } from '@angular/core';
import { FaqComponent } from './faq.component';

const WIDGETS = [FaqComponent];

@NgModule({ imports: WIDGETS, exports: WIDGETS })
export class FaqModule {}
