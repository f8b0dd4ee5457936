/*
 * Bundles the modules of the widgets and pipes, so that a single import makes whatever they export
 * usable in a caller's templates. A new module has to join MODULES, which serves as both imports
 * and exports, to be reachable this way.
 */
import { NgModule } from '@angular/core';
import { AccordionModule } from './accordion/accordion.module';
import { CardModule } from './cards/card.module';
import { ContentDetailsModule } from './content-details/content-details.module';
import { FaqModule } from './faq/faq.module';
import { LayoutModule } from './layouts/layout.module';
import { LibraryFiltersModule } from './library-filters/library-filters.module';
import { ModalModule } from './modal/modal.module';
import { PipesModule } from './pipes/pipes.module';

const MODULES = [
  CardModule,
  ModalModule,
  LayoutModule,
  LibraryFiltersModule,
  ContentDetailsModule,
  FaqModule,
  AccordionModule,
  PipesModule,
];

@NgModule({ imports: MODULES, exports: MODULES })
export class OrvantaModule {}
