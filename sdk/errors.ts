/** Base of every error that the SDK reports. Callers tell errors apart by class and by `code`. */
export abstract class SdkError extends Error {
  protected constructor(
    message: string,
    readonly code: string,
  ) {
    super(message);
    this.name = new.target.name;
  }
}
