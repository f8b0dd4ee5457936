import { SdkError } from '../errors';
import { ContentErrorCode } from './values';

// No real book or course comes near these. A made-up one that shares its chapters could have more nodes than can be counted.
export const MAX_TREE_NODES = 20_000;
export const MAX_TREE_DEPTH = 32;

export class OutlineTooLargeError extends SdkError {
  constructor() {
    super('The outline of this content is too large.', ContentErrorCode.INVALID_FILE);
  }
}
