/*
 * Ties the download manager, its inner views, the storage settings and the active downloads to
 * components that are fetched on first opening. The manager and the settings are each defined once
 * and used in two places.
 */
import type { Route, Routes } from '@angular/router';
import { RouterLinks } from '../constants';

/**
 * Only a function, so nothing is fetched until a route calls it; the tab and the empty child path
 * share it.
 */
const downloadManager = () => import('../download-manager/download-manager.page').then((m) => m.DownloadManagerPage);

/**
 * Reachable under the download manager's path and also at the top level.
 */
const storageSettings: Route = {
  path: RouterLinks.STORAGE_SETTINGS,
  loadComponent: () => import('../storage-settings/storage-settings.page').then((m) => m.StorageSettingsPage),
};

export const downloadsTab: Route = { path: RouterLinks.DOWNLOAD_MANAGER, loadComponent: downloadManager };

/**
 * The parent has no component of its own, so the empty child path is what shows the manager.
 */
export const downloadsRoutes: Routes = [
  {
    path: RouterLinks.DOWNLOAD_MANAGER,
    children: [
      { path: '', loadComponent: downloadManager },
      {
        path: RouterLinks.NO_DOWNLOADS,
        loadComponent: () =>
          import('../download-manager/no-downloads/no-downloads.component').then((m) => m.NoDownloadsComponent),
      },
      {
        path: RouterLinks.DOWNLOADS_TAB,
        loadComponent: () =>
          import('../download-manager/downloads-tab/downloads-tab.component').then((m) => m.DownloadsTabComponent),
      },
      {
        path: RouterLinks.DOWNLOADS_HEADER,
        loadComponent: () =>
          import('../download-manager/downloads-tab/downloads-header/downloads-header.component').then(
            (m) => m.DownloadsHeaderComponent,
          ),
      },
      storageSettings,
    ],
  },
  storageSettings,
  {
    path: RouterLinks.ACTIVE_DOWNLOADS,
    loadComponent: () => import('../active-downloads/active-downloads.page').then((m) => m.ActiveDownloadsPage),
  },
];
