import type { Routes } from '@angular/router';
import { comingSoon } from '../coming-soon/coming-soon.route';
import { RouterLinks } from '../constants';

export const scanRoutes: Routes = [
  comingSoon(RouterLinks.QRSCANNER_ALERT, 'Scan a code'),
  comingSoon(RouterLinks.QRCODERESULT, 'Scanned code'),
];
