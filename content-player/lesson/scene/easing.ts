import { Easing } from '@tweenjs/tween.js';

export type Ease = (progress: number) => number;

const FAMILIES = {
  quad: Easing.Quadratic,
  cubic: Easing.Cubic,
  quart: Easing.Quartic,
  quint: Easing.Quintic,
  sine: Easing.Sinusoidal,
  circ: Easing.Circular,
  back: Easing.Back,
  bounce: Easing.Bounce,
  elastic: Easing.Elastic,
};

export const linear: Ease = Easing.Linear.None;

const EASES = new Map<unknown, Ease>([['linear', linear]]);
for (const [name, family] of Object.entries(FAMILIES)) {
  for (const way of ['In', 'Out', 'InOut'] as const) EASES.set(name + way, family[way]);
}

/** The easing function of a name such as "linear" or "sineInOut"; nothing for any other. */
export const getEase = (name: unknown): Ease | undefined => EASES.get(name);
