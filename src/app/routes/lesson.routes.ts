/*
 * Maps a lesson's details, with or without an id in the address, and the player to pages whose
 * code is loaded on first visit.
 */
import type { Routes } from '@angular/router';
import { RouterLinks } from '../constants';

const contentDetails = () => import('../content-details/content-details.page').then((m) => m.ContentDetailsPage);

export const lessonRoutes: Routes = [
  { path: `${RouterLinks.CONTENT_DETAILS}/:id`, loadComponent: contentDetails },
  { path: RouterLinks.CONTENT_DETAILS, loadComponent: contentDetails },
  { path: RouterLinks.PLAYER, loadComponent: () => import('../player/player.page').then((m) => m.PlayerPage) },
];
