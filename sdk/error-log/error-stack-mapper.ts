/*
 * Translates between a logged error and its row in the database, in both directions.
 */
import type { Row } from '../db/types';
import type { ErrorStack } from './types';

/** A row of the `error_stack` table. */
export interface ErrorStackRow {
  /**
   * Not part of what is inserted; the sync handler sorts and deletes by it.
   */
  _id: number;
  app_version: string;
  page_id: string;
  time_stamp: number;
  error_log: string;
}

export const ErrorStackMapper = {
  mapErrorStackToErrorStackDBEntry: ({ appver, pageid, ts, log }: ErrorStack): Row => ({
    app_version: appver,
    page_id: pageid,
    time_stamp: ts,
    error_log: log,
  }),
  mapErrorSatckDBEntryToErrorStack: (row: ErrorStackRow): ErrorStack => ({
    appver: row.app_version,
    pageid: row.page_id,
    ts: row.time_stamp,
    log: row.error_log,
  }),
};
