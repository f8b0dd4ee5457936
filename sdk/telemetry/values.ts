/** Names this app to the platform when its configuration doesn't. */
export const DEFAULT_PRODUCER_PID = 'quorvel.android';

export enum ObjectType {
  /**
   * Lower case, unlike its neighbours: these strings are compared exactly, so the spelling must
   * stay as it is.
   */
  NOTIFICATION = 'notification',
  USER = 'User',
  GROUP = 'Group',
  CONTENT = 'Content',
  QUESTION = 'Question',
}

export enum Mode {
  PLAY = 'play',
}

export enum LogType {
  NOTIFICATION = 'notification',
}

export enum LogLevel {
  TRACE = 'TRACE',
  DEBUG = 'DEBUG',
  INFO = 'INFO',
  WARN = 'WARN',
  ERROR = 'ERROR',
  FATAL = 'FATAL',
}

export enum ShareDirection {
  IN = 'In',
  OUT = 'Out',
}

export enum ShareType {
  FILE = 'File',
  MESSAGE = 'Message',
  LINK = 'Link',
}

export enum ShareItemType {
  CONTENT = 'CONTENT',
  EXPLODEDCONTENT = 'EXPLODEDCONTENT',
  TELEMETRY = 'TELEMETRY',
  PROFILE = 'PROFILE',
}

export enum InteractType {
  TOUCH = 'TOUCH',
  OTHER = 'OTHER',
}

export enum InteractSubType {
  NETWORK_SPEED = 'network-speed',
  SUBTYPE_SPINE = 'spine',
  ONLINE = 'online',
  FULL = 'full',
  CONTENT_VARIANT = 'content-variant-download',
  /**
   * Subtype of the INTERACT event that a sync records when the device's clock turns out to be
   * wrong.
   */
  DEVICE_TIME_OFFSET_FOUND = 'device-time-offset-found',
  CONTENT_DOWNLOAD_INITIATE = 'ContentDownload-Initiate',
  CONTENT_DOWNLOAD_SUCCESS = 'ContentDownload-Success',
  CONTENT_DOWNLOAD_CANCEL = 'ContentDownload-Cancel',
}

export enum TelemetryErrorCode {
  ERR_DOWNLOAD_FAILED = 'ERR_DOWNLOAD_FAILED',
}

export enum ErrorType {
  SYSTEM = 'SYSTEM',
}

export enum AuditState {
  AUDIT_CREATED = 'Created',
  AUDIT_UPDATED = 'Updated',
  AUDIT_DELETED = 'Deleted',
}

/**
 * A class and not an enum: the texts are fields of an instance, so reading one takes `new
 * LogMessage().RECEIVED`.
 */
export class LogMessage {
  readonly RECEIVED = 'Received';
  readonly DISPLAYED = 'Displayed';
}

export enum TelemetryEventType {
  SAVE = 'SAVE',
}

/**
 * Compared with the text of a stored preference. The uploader looks for the first two; any other
 * text, `ALWAYS_ON` included, lets the upload go ahead.
 */
export enum TelemetryAutoSyncModes {
  OFF = 'OFF',
  OVER_WIFI = 'OVER_WIFI',
  ALWAYS_ON = 'ALWAYS_ON',
}
