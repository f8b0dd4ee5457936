/*
 * Bundles the cards so that one import makes their selectors known to a template. The same list is
 * imported and exported, so an addition belongs in `CARDS` alone.
 */
import { NgModule } from '@angular/core';
import { CardHoverComponent } from './card-hover.component';
import { CourseCardComponent } from './course-card.component';
import { LibraryCardComponent } from './library-card.component';
import { MyCourseCardComponent } from './my-course-card.component';
import { TocCardComponent } from './toc-card.component';

const CARDS = [LibraryCardComponent, CourseCardComponent, CardHoverComponent, TocCardComponent, MyCourseCardComponent];

@NgModule({ imports: CARDS, exports: CARDS })
export class CardModule {}
