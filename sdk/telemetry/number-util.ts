/** Numbers as telemetry and the learners' summaries write them. */
export const NumberUtil = {
  /** Rounded to two decimals. */
  toFixed: (x: number): number => Number(x.toFixed(2)),
  /** The whole number that a text begins with; 0 for nothing. */
  parseInt: (x?: number | string | null): number => (x ? Number.parseInt(String(x), 10) : 0),
  /** Rounded half up to four decimals. */
  round: (x: number): number => Math.round(x * 10_000) / 10_000,
};
