import { gzipSync, strFromU8, strToU8 } from 'fflate';
import { SdkError } from '../errors';

export class InvalidInputForSyncPreprocessorError extends SdkError {
  constructor(message: string) {
    super(message, 'INVALID_INPUT_FOR_SYNC_PREPROCESSOR');
  }
}

/** Turns a packet into its JSON text. */
export class TelemetryEntriesToStringPreprocessor {
  process(input: unknown): string {
    if (typeof input === 'object') return JSON.stringify(input);
    throw new InvalidInputForSyncPreprocessorError(
      'TelemetryEntriesToStringPreprocessor expects input of type "object"',
    );
  }
}

/** Compresses a text. The bytes come as a text too, one character for each, which is how stored packets look. */
export class StringToGzippedString {
  process(input: unknown): string {
    if (typeof input === 'string') return strFromU8(gzipSync(strToU8(input)), true);
    throw new InvalidInputForSyncPreprocessorError('StringToGzippedString expects input of type "string"');
  }
}
