import { openBrowser } from '@platform/browser';

/** Opens a web, mail or telephone address outside the app; any other throws. */
export const openLink = (url: string): void =>
  void openBrowser(
    url,
    '_system',
    'hardwareback=yes,clearcache=no,zoom=no,toolbar=yes,clearsessioncache=no,closebuttoncaption=Done,disallowoverscroll=yes',
  );

/** Opens a web address in a window of the app; any other throws. */
export const openUrlInBrowser = (url: string): void =>
  void openBrowser(url, '_blank', 'hardwareback=yes,clearcache=no,zoom=no,toolbar=yes,disallowoverscroll=yes');
