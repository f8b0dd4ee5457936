import { numberOf, textOf } from '../document/attributes';
import { getEase, linear, type Ease } from './easing';
import type { Point } from './figures';

const DIRECTIONS = {
  LEFT: { x: -1, y: 0 },
  RIGHT: { x: 1, y: 0 },
  TOP: { x: 0, y: -1 },
  BOTTOM: { x: 0, y: 1 },
  TOP_LEFT: { x: -1, y: -1 },
  TOP_RIGHT: { x: 1, y: -1 },
  BOTTOM_LEFT: { x: -1, y: 1 },
  BOTTOM_RIGHT: { x: 1, y: 1 },
};

export type Direction = keyof typeof DIRECTIONS;

/** How a stage differs from itself at rest. The shift counts in canvas widths and heights. */
export interface Pose {
  alpha?: number;
  /** Around the canvas's centre. */
  scale?: number;
  shift?: Point;
}

/** Both stages at one moment, from 0 to 1. */
type Poses = (progress: number, side: Point) => { leaving?: Pose; entering?: Pose };

interface Kind {
  poses: Poses;
  entersBelow?: boolean;
  /** The old stage goes in the first half, the new one comes in the second. */
  inHalves?: boolean;
}

const towards = ({ x, y }: Point, share: number): Pose => ({ shift: { x: x * share, y: y * share } });

const KINDS: Record<string, Kind> = {
  fadein: { poses: (t) => ({ entering: { alpha: t } }) },
  fadeout: { poses: (t) => ({ leaving: { alpha: 1 - t } }), entersBelow: true },
  fadeinout: {
    poses: (t) => ({ leaving: { alpha: 1 - t }, entering: { alpha: t } }),
    entersBelow: true,
    inHalves: true,
  },
  scalein: { poses: (t) => ({ entering: { scale: t } }) },
  scaleout: { poses: (t) => ({ leaving: { scale: 1 - t } }), entersBelow: true },
  scaleinout: { poses: (t) => ({ leaving: { scale: 1 - t }, entering: { scale: t } }), inHalves: true },
  movein: { poses: (t, side) => ({ entering: towards(side, 1 - t) }) },
  scroll: {
    poses: (t, side) => (side.x && side.y ? {} : { leaving: towards(side, t), entering: towards(side, t - 1) }),
  },
  moveout: { poses: (t, side) => ({ leaving: towards(side, t) }), entersBelow: true },
};

export interface TransitionEffect {
  readonly duration: number;
  readonly entersBelow: boolean;
  /** Both stages at this share of the duration. */
  at(progress: number): { leaving?: Pose; entering?: Pose };
}

/** The direction of this name, in any case; nothing for any other. */
export function getDirection(name: unknown): Direction | undefined {
  const key = textOf(name).toUpperCase();
  return Object.hasOwn(DIRECTIONS, key) ? (key as Direction) : undefined;
}

/** The effect that an action asks for: "scroll" when it names none, "moveOut" when it names an unknown one. */
export function getTransitionEffect(
  action: Partial<Record<'effect' | 'direction' | 'ease' | 'duration', unknown>>,
): TransitionEffect {
  const name = textOf(action.effect).toLowerCase() || 'scroll';
  const { poses, entersBelow = false, inHalves } = KINDS[Object.hasOwn(KINDS, name) ? name : 'moveout'];
  const side = DIRECTIONS[getDirection(action.direction) ?? 'LEFT'];
  const ease: Ease = getEase(action.ease) ?? linear;
  const posesAt = (progress: number) => poses(ease(Math.min(Math.max(progress, 0), 1)), side);
  return {
    duration: numberOf(action.duration, inHalves ? 1000 : 400),
    entersBelow,
    at: (progress) =>
      inHalves
        ? { leaving: posesAt(2 * progress).leaving, entering: posesAt(2 * progress - 1).entering }
        : posesAt(progress),
  };
}
