/** Ends a request on which nothing was heard for a while: a slow connection may take its time, a dead one may not. */
export class SilenceTimer {
  readonly signal: AbortSignal;
  private readonly controller = new AbortController();
  private timer?: ReturnType<typeof setTimeout>;

  /** `sending`: the milliseconds that the request itself may take before anything can be heard. */
  constructor(
    private readonly milliseconds: number,
    sending = 0,
  ) {
    this.signal = this.controller.signal;
    this.wait(milliseconds + sending);
  }

  /** Something came: the time begins anew. */
  heard(): void {
    this.wait(this.milliseconds);
  }

  /** Ends the request if it still runs. */
  end(reason = 'it was ended'): void {
    clearTimeout(this.timer);
    this.controller.abort(new Error(reason));
  }

  private wait(milliseconds: number): void {
    clearTimeout(this.timer);
    const reason = `nothing was heard for ${Math.round(milliseconds / 1000)} seconds`;
    this.timer = setTimeout(() => this.end(reason), milliseconds);
  }
}
