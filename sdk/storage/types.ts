import type { Observable } from 'rxjs';
import type { StorageVolume } from '../device/types';
import { SdkError } from '../errors';

export enum StorageDestination {
  INTERNAL_STORAGE = 'INTERNAL_STORAGE',
  EXTERNAL_STORAGE = 'EXTERNAL_STORAGE',
}

/** Event types of the namespace STORAGE. */
export enum StorageEventType {
  TRANSFER_PROGRESS = 'TRANSFER_PROGRESS',
  TRANSFER_COMPLETED = 'TRANSFER_COMPLETED',
  TRANSFER_REVERT_COMPLETED = 'TRANSFER_REVERT_COMPLETED',
  TRANSFER_FAILED_DUPLICATE_CONTENT = 'TRANSFER_FAILED_DUPLICATE_CONTENT',
  TRANSFER_FAILED_LOW_MEMORY = 'TRANSFER_FAILED_LOW_MEMORY',
}

export interface TransferProgress {
  progress: { transferredCount: number; totalCount: number };
}

/** A transfer that is going on. */
export interface RunningTransfer extends Partial<TransferProgress> {
  /** Where the contents are going. */
  storageDestination: StorageDestination;
}

/** Which copy to keep of a content that both volumes hold in different versions. */
export enum ExistingContentAction {
  IGNORE = 'IGNORE',
  KEEP_HIGER_VERSION = 'KEEP_HIGER_VERSION',
  KEEP_LOWER_VERSION = 'KEEP_LOWER_VERSION',
  KEEP_SOURCE = 'KEEP_SOURCE',
  KEEP_DESTINATION = 'KEEP_DESTINATION',
}

export interface TransferContentsRequest {
  /** Empty: everything. */
  contentIds: string[];
  /** Absent: the destination's copies stay. */
  existingContentAction?: ExistingContentAction;
  /** Not read. */
  deleteDestination?: boolean;
  /** The `contentStoragePath` of the other volume. */
  destinationFolder: string;
  /** Goes on although the destination holds some of the contents. */
  shouldMergeInDestination?: boolean;
  /** Set by the service. */
  sourceFolder?: string;
}

/** Knows on which volume contents live, and moves them to the other one. */
export interface StorageService {
  /** Reads the volumes and the destination, so that the first screen can ask for the folder. */
  preInit(): Promise<void>;
  /** Reads the volumes, then brings the content table in step with the files behind the scenes. */
  onInit(): Observable<undefined>;
  /** Folder for new contents, ending in "/"; nothing while its volume isn't there. */
  getStorageDestinationDirectoryPath(): string | undefined;
  getStorageDestination(): Observable<StorageDestination>;
  getStorageDestinationVolumeInfo(): Observable<StorageVolume | undefined>;
  /** Emits once the other volume has become the destination. Its progress and the failures named below are events too. */
  transferContents(request: TransferContentsRequest): Observable<undefined>;
  /** Repeats the last transfer, now with leave to merge. */
  retryCurrentTransfer(): Observable<undefined>;
  /** The running transfer stops before its next content; after the last one it is too late. */
  cancelTransfer(): Observable<undefined>;
  /** For a screen that is opened while a transfer runs; `progress` comes with the first content. */
  getRunningTransfer(): RunningTransfer | undefined;
  /** There is no queue of transfers: always empty. */
  getToTransferContents(): Observable<never[]>;
  getTransferringContent(): Observable<undefined>;
  scanStorage(): Observable<boolean>;
  resetStorageDestination(): Promise<void>;
}

export class TransferLowMemoryError extends SdkError {
  constructor() {
    super('Available memory not sufficient for transfer operation', 'LOW_MEMORY');
  }
}
export class TransferDuplicateError extends SdkError {
  constructor() {
    super('context.shouldMergeInDestination is false', 'DUPLICATE_CONTENT');
  }
}
export class TransferCancelledError extends SdkError {
  constructor() {
    super('CANCELLED', 'CANCELLED');
  }
}
/** There is no event for it: the events belong to the transfer that runs. */
export class TransferInProgressError extends SdkError {
  constructor() {
    super('Another transfer is running', 'TRANSFER_IN_PROGRESS');
  }
}
export class TransferFailedDuplicateContentError extends SdkError {
  constructor(message: string) {
    super(message, 'TRANSFER_FAILED_DUPLICATE_CONTENT_ERROR');
  }
}
export class TransferFailedError extends SdkError {
  constructor(
    message: string,
    readonly directory: string,
  ) {
    super(message, 'TRANSFER_FAILED_ERROR');
  }
}
