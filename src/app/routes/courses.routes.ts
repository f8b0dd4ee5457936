import type { Route, Routes } from '@angular/router';
import { comingSoon } from '../coming-soon/coming-soon.route';
import { RouterLinks } from '../constants';

export const coursesTab: Route = comingSoon(RouterLinks.COURSES, 'COURSES_BNAV');

export const coursesRoutes: Routes = [
  comingSoon(RouterLinks.COURSES, 'COURSES_BNAV'),
  comingSoon(RouterLinks.COURSE_BATCHES, 'Batches'),
  comingSoon(RouterLinks.ENROLLED_COURSE_DETAILS, 'Course'),
];
