import type { UserReport } from '@sdk';

const twoDigits = (value: number) => String(value).padStart(2, '0');

/** Minutes and seconds, to the nearest second: "02:05", "125:07". A group's report and its members' own agree on it. */
export function formatTime(seconds: number): string {
  const whole = Math.max(Math.round(seconds), 0);
  return `${twoDigits(Math.floor(whole / 60))}:${twoDigits(whole % 60)}`;
}

/** "Q007". It has room for three digits only. */
export const questionLabel = (qindex: number): string => `Q${`00${qindex}`.slice(-3)}`;

export const outOf = (part: number, whole: number): string => `${part}/${whole}`;

/** The mean score and time of the members who have answered; nothing when none has. */
export function averagesOf(members: UserReport[]): { score: string; time: string } | undefined {
  if (!members.length) return undefined;
  const mean = (field: 'score' | 'totalTimespent') =>
    members.reduce((sum, member) => sum + member[field], 0) / members.length;
  return { score: mean('score').toFixed(2), time: formatTime(mean('totalTimespent')) };
}
