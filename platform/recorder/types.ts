/** One take of the microphone. */
export interface Recording {
  /** Asks for the microphone where needed, and fails when it is refused. */
  start(): Promise<void>;
  /** Resolves when the file is written. */
  stop(): Promise<void>;
  /** Frees the microphone at once, also one that is still being asked for. What wasn't stopped is lost. */
  release(): void;
}
