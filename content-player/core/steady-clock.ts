/**
 * Milliseconds since the epoch, as the clock stood when the page was loaded. Use it for what is subtracted: a phone that sets
 * its clock meanwhile, as many do when they find a network, would make hours of a play's seconds, or less than nothing.
 */
export const steadyNow = (): number => Math.round(performance.timeOrigin + performance.now());
