/*
 * Offers the standalone row of filter pills to callers that import NgModules.
 */
import { NgModule } from '@angular/core';
import { LibraryFiltersComponent } from './library-filters.component';

const WIDGETS = [LibraryFiltersComponent];

@NgModule({ imports: WIDGETS, exports: WIDGETS })
export class LibraryFiltersModule {}
