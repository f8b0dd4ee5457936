/** What the device's download manager says of a download. */
export enum DownloadState {
  Pending = 1,
  Running = 2,
  /** It goes on by itself: after a while, or when the connection returns. */
  Paused = 4,
  Successful = 8,
  /** Trying again wouldn't help. */
  Failed = 16,
}

export interface DownloadOrder {
  uri: string;
  title: string;
  description?: string;
  mimeType?: string;
  /** Where the file goes, below the app's download folder; a file that is there is replaced. */
  subPath: string;
}

export interface DownloadEntry {
  id: string;
  bytesDownloadedSoFar: number;
  /** Negative while the size isn't known. */
  totalSizeBytes: number;
  status: DownloadState;
  localUri: string;
  /** Why it is paused or has failed. */
  reason?: string;
  /** It has failed because there was no room for it. */
  isOutOfSpace?: boolean;
  /** It has failed because the server refuses this address, which may have run out. */
  isRefused?: boolean;
  /** Its server is silent, busy or broken, though the line works: others need not wait for it. */
  isHeldUp?: boolean;
}

/** Kilobytes downloaded, and how many of them at which speed ("32" to "4096" kB/s), since the last asking. */
export interface SpeedLog {
  totalKBdownloaded: number;
  distributionInKBPS: Record<string, number>;
}

/** Downloads in the background: they retry, resume by range and go on after a restart of the app. */
export interface DownloadManager {
  /** Ordering a file again that isn't complete yet goes on with it, under the same id, also when its address is signed anew. */
  enqueue(order: DownloadOrder): Promise<string>;
  query(id: string): Promise<DownloadEntry | undefined>;
  /** Settles once the download has succeeded, failed or been removed: at once if it has already. A new order begins it anew. */
  ended(id: string): Promise<void>;
  /** Answers the id of the download that was ordered for this place, also before a restart. */
  findId(subPath: string): Promise<string | undefined>;
  /** Ends the download and deletes its file. Answers how many were removed. */
  remove(id: string): Promise<number>;
  fetchSpeedLog(): Promise<SpeedLog>;
}
