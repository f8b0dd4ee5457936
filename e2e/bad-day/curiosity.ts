import type { Dice } from './dice';
import type { Control, Sight } from './sight';

/** A long list draws no more taps than this many buttons. */
const MOST = 3;
/** What has often been tapped may still be the only way on. */
const LEAST = 0.2;
/** The main button of a screen leads deeper. */
const MAIN = 2;

/** Chooses what to tap: rather what is new, and not the same kind of thing over and over. */
export class Curiosity {
  private readonly taps = new Map<string, number>();
  /** The kinds that were tapped since the screen or its popup has changed. */
  private lately: string[] = [];
  private place = '';

  constructor(private readonly dice: Dice) {}

  choose({ screen, popup, controls }: Sight): Control {
    const place = `${screen} ${popup}`;
    if (place !== this.place) this.lately = [];
    this.place = place;

    const keyOf = ({ kind, name }: Control) => `${kind} ${name}`;
    const novelty = (control: Control) => 1 / (1 + (this.taps.get(keyOf(control)) ?? 0)) ** 2;
    const ofKind = (kind: string) => controls.filter((control) => control.kind === kind);
    const appeal = (kind: string) => {
      const least = ofKind(kind).some(({ isMain }) => isMain) ? MAIN : LEAST;
      const together = ofKind(kind).reduce((sum, control) => sum + novelty(control), least);
      return Math.min(together, MOST) / (1 + this.lately.filter((each) => each === kind).length) ** 2;
    };

    const kind = this.dice.pick([...new Set(controls.map((control) => control.kind))], appeal);
    const control = this.dice.pick(ofKind(kind), novelty);
    this.lately.push(kind);
    this.taps.set(keyOf(control), (this.taps.get(keyOf(control)) ?? 0) + 1);
    return control;
  }
}
