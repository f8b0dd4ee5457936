import type { TransferEnd } from './transfer';

/** So many attempts that had to begin anew and got no further than an earlier one: the server can't deliver the rest. */
const VAIN_ATTEMPTS = 3;
/** So many attempts in a row without a reply from a server that runs: the browser keeps them back. */
const WITHHELD_REPLIES = 5;
/** So many failures of the server in a row, within some 40 seconds if it answers at once: it can't deliver this file. */
const SERVER_FAILURES = 8;
/** So many in a row, within some 5 minutes, when it has also said that it is busy: it doesn't mean to deliver it. */
const TROUBLES = 12;

/** An attempt that was cut short. */
interface Setback {
  end: Exclude<TransferEnd, { is: 'done' }>;
  hasBegunAnew: boolean;
  /** How many bytes of the file are here now. */
  received: number;
  /** Nothing while the server names none: then no attempt can go on from another. */
  version?: string;
}

/** Tells from its setbacks when it is in vain to try a download again. */
export class Setbacks {
  private furthest = 0;
  private vain = 0;
  private withheld = 0;
  private serverFailures = 0;
  private troubles = 0;

  /** Answers whether there are too many now. */
  add({ end, hasBegunAnew, received, version }: Setback): boolean {
    const isFurther = received > this.furthest;
    if (isFurther) [this.furthest, this.vain] = [received, 0];
    // Before its first byte, a file that could be gone on with has lost nothing.
    else if (hasBegunAnew && (this.furthest || !version)) this.vain++;
    this.withheld = end.isWithheld ? this.withheld + 1 : 0;
    const { isServerFailure, isBusy } = end;
    if (isFurther || !(isServerFailure || isBusy)) this.serverFailures = this.troubles = 0;
    else this.troubles++;
    if (isServerFailure && !isFurther) this.serverFailures++;
    return (
      this.vain >= VAIN_ATTEMPTS ||
      this.withheld >= WITHHELD_REPLIES ||
      this.serverFailures >= SERVER_FAILURES ||
      this.troubles >= TROUBLES
    );
  }
}
