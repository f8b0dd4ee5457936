/*
 * Gives import failures a common base class that puts `ASSERTION_ERROR_` before their code, so
 * `InvalidArchiveError` passes on `ASSERTION_ERROR_INVALID_ARCHIVE`.
 */
import { SdkError } from '../errors';

export class ImportAssertionError extends SdkError {
  constructor(message: string, code: string) {
    super(message, `ASSERTION_ERROR_${code}`);
  }
}
export class UnknownObjectError extends ImportAssertionError {
  constructor(message: string) {
    super(message, 'UNKNOWN_OBJECT_ERROR');
  }
}
export class InvalidArchiveError extends ImportAssertionError {
  constructor(message: string) {
    super(message, 'INVALID_ARCHIVE');
  }
}
