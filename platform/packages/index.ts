import { workerCalls } from '../files/worker-calls';
import type { Extraction, ExtractionFailure, operations } from './extract';

export type { Extraction, ExtractionFailure };

const ask = workerCalls<typeof operations>(
  () => new Worker(new URL('./packages.worker', import.meta.url), { type: 'module' }),
);

/**
 * Takes single files out of a zip file, and the content of zip files that lie in it, without unpacking the rest. Answers
 * for each why it failed, if it did, and then has written nothing of it. Fails as a whole when the storage is full or the
 * package can't be read. `onFound` hears at once of each that the package holds, by its index.
 */
export function extract(
  sourceFile: string,
  wanted: Extraction[],
  onFound: (index: number) => void = () => undefined,
): Promise<(ExtractionFailure | undefined)[]> {
  return ask('extract', sourceFile, wanted, onFound);
}
