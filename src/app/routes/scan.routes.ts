/*
 * Maps the scanner's alert and the screen of a code's result to pages whose code is fetched on
 * first visit.
 */
import type { Routes } from '@angular/router';
import { RouterLinks } from '../constants';

export const scanRoutes: Routes = [
  {
    path: RouterLinks.QRSCANNER_ALERT,
    loadComponent: () => import('../qrscanner-alert/qrscanner-alert.page').then((m) => m.QRScannerAlert),
  },
  {
    path: RouterLinks.QRCODERESULT,
    loadComponent: () => import('../qrcoderesult/qrcoderesult.page').then((m) => m.QrcoderesultPage),
  },
];
