/*
 * Passes both calls straight on to the platform's zip module.
 */
import { unzip, zip } from '@platform/zip';
import type { ZipService } from './types';

export class ZipServiceImpl implements ZipService {
  readonly unzip = unzip;
  readonly zip = zip;
}
