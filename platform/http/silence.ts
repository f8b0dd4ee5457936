/** Ends a request on which nothing was heard for a while: a slow connection may take its time, a dead one may not. */
export class SilenceTimer {
  readonly signal: AbortSignal;
  private readonly controller = new AbortController();
  private timer?: ReturnType<typeof setTimeout>;

  constructor(private readonly milliseconds: number) {
    this.signal = this.controller.signal;
    this.heard();
  }

  /** Something came: the time begins anew. */
  heard(): void {
    clearTimeout(this.timer);
    this.timer = setTimeout(
      () => this.end(`nothing was heard for ${this.milliseconds / 1000} seconds`),
      this.milliseconds,
    );
  }

  /** Ends the request if it still runs. */
  end(reason = 'it was ended'): void {
    clearTimeout(this.timer);
    this.controller.abort(new Error(reason));
  }
}
