/*
 * Ties the course list, the batches and the details of an enrolled course to pages fetched on
 * first opening.
 */
import type { Route, Routes } from '@angular/router';
import { RouterLinks } from '../constants';

/**
 * Shared: exported singly and also the first entry of the list below.
 */
export const coursesTab: Route = {
  path: RouterLinks.COURSES,
  loadComponent: () => import('../courses/courses.page').then((m) => m.CoursesPage),
};

export const coursesRoutes: Routes = [
  coursesTab,
  {
    path: RouterLinks.COURSE_BATCHES,
    loadComponent: () => import('../course-batches/course-batches.page').then((m) => m.CourseBatchesPage),
  },
  {
    path: RouterLinks.ENROLLED_COURSE_DETAILS,
    loadComponent: () =>
      import('../enrolled-course-details-page/enrolled-course-details-page').then((m) => m.EnrolledCourseDetailsPage),
  },
];
