import 'vitest';

declare module 'vitest' {
  export interface ProvidedContext {
    /** Address of the sample platform that runs for the tests. */
    platformUrl: string;
    /** How long to wait for what should come, in milliseconds. */
    patience: number;
    /** What the dice of a long day begin with, and how many steps that has. */
    day: { seed: number; steps: number };
  }
}
