/** What an ASSESS event says of one answer. */
export interface Answer {
  edata?: { score?: number; item?: { maxscore?: number } };
}

export interface Score {
  userScore: number;
  totalScore: number;
}

/** The sums of all answers; nothing without one. */
export function scoreOf(answers: Answer[]): Score | undefined {
  if (!answers.length) return undefined;
  const sum = (part: (answer: Answer) => unknown) =>
    twoDecimals(answers.reduce((total, answer) => total + (Number(part(answer)) || 0), 0));
  return { userScore: sum(({ edata }) => edata?.score), totalScore: sum(({ edata }) => edata?.item?.maxscore) };
}

/** Cuts without rounding, but for the error of binary fractions: 0.7 + 0.1 is 0.8, not 0.79. */
const twoDecimals = (value: number): number => Number(value.toFixed(8).slice(0, -6));

/** "mm:ss", with as many minutes as there are. */
export function clockTime(milliseconds: number): string {
  const seconds = Math.max(0, Math.round(milliseconds / 1000));
  return [Math.floor(seconds / 60), seconds % 60].map((part) => String(part).padStart(2, '0')).join(':');
}
