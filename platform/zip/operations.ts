import { zip } from './pack';
import { readZipEntry, unzip } from './unzip';

/** What the worker for zip files does. */
export const operations = { unzip, zip, readZipEntry };
