/*
 * Gives the accordion's components to whoever imports this one module. They are standalone, so
 * they are imported and exported here, not declared.
 */
import { NgModule } from '@angular/core';
import { AccordionBodyComponent } from './accordion-body.component';
import { AccordionHeaderComponent } from './accordion-header.component';
import { AccordionItemComponent } from './accordion-item.component';
import { AccordionComponent } from './accordion.component';

const WIDGETS = [AccordionComponent, AccordionItemComponent, AccordionHeaderComponent, AccordionBodyComponent];

@NgModule({ imports: WIDGETS, exports: WIDGETS })
export class AccordionModule {}
