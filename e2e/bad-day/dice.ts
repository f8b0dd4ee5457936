import { createHash } from 'node:crypto';

/** Chance that can be repeated: the same seed gives the same throws. */
export class Dice {
  private throws = 0;

  constructor(readonly seed: string) {}

  /** From 0 up to, but without, 1. */
  share(): number {
    return createHash('sha256').update(`${this.seed} ${this.throws++}`).digest().readUInt32BE() / 2 ** 32;
  }

  chance(probability: number): boolean {
    return this.share() < probability;
  }

  pick<T>(choices: readonly T[], weightOf: (choice: T) => number = () => 1): T {
    const weights = choices.map(weightOf);
    let rest = this.share() * weights.reduce((sum, weight) => sum + weight, 0);
    return choices.find((_, index) => (rest -= weights[index]) < 0) ?? choices[0];
  }
}
