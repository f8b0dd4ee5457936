import type { Routes } from '@angular/router';
import { comingSoon } from '../coming-soon/coming-soon.route';
import { RouterLinks } from '../constants';

export const lessonRoutes: Routes = [
  comingSoon(`${RouterLinks.CONTENT_DETAILS}/:id`, 'Lesson'),
  comingSoon(RouterLinks.CONTENT_DETAILS, 'Lesson'),
  comingSoon(RouterLinks.PLAYER, 'Lesson'),
];
