import type { Observable } from 'rxjs';
import { SdkError } from '../errors';
import type { ProducerData } from '../telemetry/types';

/** What an archive can carry. Only telemetry is supported. */
export enum ArchiveObjectType {
  CONTENT = 'content',
  PROFILE = 'profile',
  TELEMETRY = 'telemetry',
}

export interface ArchiveExportRequest {
  objects: { type: ArchiveObjectType }[];
  /** Not read. */
  filePath?: string;
}
export interface ArchiveImportRequest {
  objects: { type: ArchiveObjectType }[];
  filePath: string;
}

/** One file of an archive. */
export interface ArchiveItem {
  file: string;
  /** Message id of the telemetry packet. */
  mid: string;
  eventsCount: number;
  /** Bytes. */
  size: number;
  objectType: ArchiveObjectType;
  contentEncoding: string;
  /** Always -1: not measured. */
  explodedSize: number;
}

/** The "manifest.json" of an archive. */
export interface DataArchiveManifest {
  id: string;
  ver: string;
  ts: string;
  producer?: ProducerData;
  archive: { count: number; items: ArchiveItem[] };
}

export interface ArchiveObjectExportProgress {
  task: string;
  completed: ArchiveItem[];
}
export interface ArchiveObjectImportProgress {
  task: string;
  pending: ArchiveItem[];
}
export interface ArchiveProgress<T> {
  task: string;
  progress: Map<ArchiveObjectType, T>;
  /** The archive's file, once it is known. */
  filePath?: string;
}
export type ArchiveExportProgress = ArchiveProgress<ArchiveObjectExportProgress>;
export type ArchiveImportProgress = ArchiveProgress<ArchiveObjectImportProgress>;

/** Carries data of the app from one device to another in a zip file. */
export interface ArchiveService {
  /** Emits its progress; the last record has the `filePath`. Fails with `ObjectNotFoundError` when there is nothing to export. */
  export(request: ArchiveExportRequest): Observable<ArchiveExportProgress>;
  /** Emits its progress. An archive whose manifest names a file that is no packet adds nothing. */
  import(request: ArchiveImportRequest): Observable<ArchiveImportProgress>;
}

export class ExportAssertionError extends SdkError {
  constructor(message: string, code: string) {
    super(message, `ASSERTION_ERROR_${code}`);
  }
}
export class InvalidRequestError extends ExportAssertionError {
  constructor(message: string) {
    super(message, 'INVALID_REQUEST');
  }
}
export class ObjectNotFoundError extends ExportAssertionError {
  constructor(message: string) {
    super(message, 'OBJECT_NOT_FOUND');
  }
}
