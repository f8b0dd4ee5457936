import 'vitest';

declare module 'vitest' {
  export interface ProvidedContext {
    /** Address of the sample platform that runs for the tests. */
    platformUrl: string;
    /** How long to wait for what should come, in milliseconds. */
    patience: number;
  }
}
