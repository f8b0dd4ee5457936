import type { Routes } from '@angular/router';
import { RouterLinks } from '../constants';

export const textbookRoutes: Routes = [
  {
    path: `${RouterLinks.COLLECTION_DETAIL_QRX}/${RouterLinks.TEXTBOOK_TOC}`,
    loadComponent: () =>
      import('../collection-detail-qrx/textbook-toc/textbook-toc.page').then((m) => m.TextBookTocPage),
  },
  {
    path: RouterLinks.COLLECTION_DETAIL_QRX,
    loadComponent: () =>
      import('../collection-detail-qrx/collection-detail-qrx.page').then((m) => m.CollectionDetailQrxPage),
  },
  // The second name of the textbook's page. The number that makes each page's address its own goes along.
  {
    path: RouterLinks.COLLECTION_DETAILS,
    redirectTo: ({ params }) => `/${RouterLinks.COLLECTION_DETAIL_QRX};n=${encodeURIComponent(params['n'] ?? '')}`,
  },
];
