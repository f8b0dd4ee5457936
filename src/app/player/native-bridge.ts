import { inject } from '@angular/core';
import { fileAddress, files } from '@platform/files';
import { onKeyboardHeight } from '@platform/keyboard';
import { exitApp } from '@platform/lifecycle';
import type { NativeBridge } from '@platform/player/types';
import { openRecording, removeRecording } from '@platform/recorder';
import { CommonUtilService } from '@src/services/common-util.service';

/** What the player may use of the phone. Call it while the player screen is created. */
export function createNativeBridge(): NativeBridge {
  const commonUtil = inject(CommonUtilService);
  return {
    showToast: (message) => commonUtil.showToast(message),
    openInBrowser: async (url) => commonUtil.openLink(url),
    dataDirectory: files.externalDataDirectory,
    fileAddress,
    openRecording,
    removeFile: removeRecording,
    onKeyboardHeight,
    exitApp,
  };
}
