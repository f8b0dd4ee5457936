/*
 * Gathers the app's functions for toasts, links, files, recordings, the keyboard and leaving into
 * one object, which is handed to the page in the player's frame.
 */
import { inject } from '@angular/core';
import { fileAddress, files } from '@platform/files';
import { onKeyboardHeight } from '@platform/keyboard';
import type { NativeBridge } from '@platform/player/types';
import { openRecording, removeRecording } from '@platform/recorder';
import { ExitPopupService } from '@src/services/exit-popup.service';
import { ToastService } from '@src/services/toast.service';
import { openLink } from '@src/util/open-address';

/** What the player may use of the phone. Call it while the player screen is created. */
export function createNativeBridge(): NativeBridge {
  // Both services are fetched now because the player calls the functions later, when `inject`
  // would throw.
  const exit = inject(ExitPopupService);
  const toasts = inject(ToastService);
  return {
    showToast: (message) => toasts.showToast(message),
    openInBrowser: async (url) => openLink(url),
    dataDirectory: files.externalDataDirectory,
    fileAddress,
    openRecording,
    removeFile: removeRecording,
    onKeyboardHeight,
    exitApp: () => void exit.leave(),
  };
}
