/*
 * Makes the one download queue that a page's modules share.
 */
import { DownloadQueue } from './download-queue';
import type { DownloadManager } from './types';

export * from './types';
export const downloadManager: DownloadManager = new DownloadQueue();
