/*
 * Passes on the stack, the grid and the course row, all standalone components, to callers that
 * import NgModules.
 */
import { NgModule } from '@angular/core';
import { CourseCardsHlistComponent } from './course-cards-hlist.component';
import { LibraryCardsGridComponent } from './library-cards-grid.component';
import { LibraryCardsStackComponent } from './library-cards-stack.component';

const LAYOUTS = [LibraryCardsStackComponent, LibraryCardsGridComponent, CourseCardsHlistComponent];

@NgModule({ imports: LAYOUTS, exports: LAYOUTS })
export class LayoutModule {}
