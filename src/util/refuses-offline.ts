import type { CommonUtilService } from '@src/services/common-util.service';
import type { TextKey } from '@src/texts';

/** For what needs a connection: true when there is none, and then the user is told so. */
export function refusesOffline(commonUtil: CommonUtilService, text: TextKey): boolean {
  const isOffline = !commonUtil.networkInfo().isNetworkAvailable;
  if (isOffline) commonUtil.showToast(text);
  return isOffline;
}
