import type { Routes } from '@angular/router';
import { comingSoon } from '../coming-soon/coming-soon.route';
import { RouterLinks } from '../constants';

export const textbookRoutes: Routes = [
  {
    path: RouterLinks.COLLECTION_DETAIL_QRX,
    children: [comingSoon('', 'Textbook'), comingSoon(RouterLinks.TEXTBOOK_TOC, 'Contents')],
  },
  // The second name of the textbook's page, used by some of the links into it.
  comingSoon(RouterLinks.COLLECTION_DETAILS, 'Textbook'),
];
