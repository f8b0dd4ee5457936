import { Tween } from '@tweenjs/tween.js';
import { flagOf, numberOf } from '../document/attributes';
import { getEase, linear } from './easing';
import { NUMERIC_FIELDS, type SceneNode } from './node';
import { Ticker } from './ticker';

export interface TweenStep {
  /** Target values by field of the node. `visible` is set at the step's end; other names are passed over. */
  to: Record<string, unknown>;
  /** Milliseconds. Without a number the step applies at once. */
  duration?: unknown;
  /** Linear unless it names an easing function. */
  ease?: unknown;
}

export interface TweenOptions {
  /** Each pass starts from the values that the node had before the first. */
  loop?: boolean;
  onChange?(): void;
  /** Called after the last step, of every pass. */
  onComplete?(): void;
}

const running = new WeakMap<SceneNode, () => void>();

/** Leaves the node where its tween has brought it, without completion. */
export const stopTween = (node: SceneNode): void => running.get(node)?.();

const durationOf = (step: TweenStep) => Math.max(numberOf(step.duration, 0), 0);

function targetsOf({ to }: TweenStep): Record<string, number> {
  const entries = NUMERIC_FIELDS.map((field) => [field, numberOf(to[field])]);
  return Object.fromEntries(entries.filter(([, value]) => value !== undefined));
}

/** Runs steps in order, in the place of the node's earlier tween. It ends with its node. */
export function tween(node: SceneNode, steps: readonly TweenStep[], options: TweenOptions = {}): void {
  stopTween(node);
  if (node.isDestroyed) return;
  const passLength = steps.reduce((sum, step) => sum + durationOf(step), 0);
  const fields = steps.flatMap(({ to }) => [...NUMERIC_FIELDS, 'visible' as const].filter((field) => field in to));
  const initial = Object.fromEntries(fields.map((field) => [field, node[field]]));
  let index = 0;
  let stepStart = performance.now();
  let motion: Tween | undefined;

  /** Says whether the pass is over. Each step starts when the one before should have ended, so none drifts. */
  function advance(now: number): boolean {
    for (; index < steps.length; index++) {
      const step = steps[index];
      const duration = durationOf(step);
      if (now < stepStart + duration) {
        motion ??= new Tween(node)
          .to(targetsOf(step), duration)
          .easing(getEase(step.ease) ?? linear)
          .start(stepStart);
        motion.update(now);
        return false;
      }
      Object.assign(node, targetsOf(step), { visible: flagOf(step.to['visible'], node.visible) });
      stepStart += duration;
      motion = undefined;
    }
    return true;
  }

  const stopTicking = Ticker.onTick((now) => {
    const isOver = advance(now);
    if (isOver && options.loop && passLength > 0) {
      // Passes that were missed while the page was hidden are not made up for.
      stepStart = now - ((now - stepStart) % passLength);
      index = 0;
      Object.assign(node, initial);
      advance(now);
    } else if (isOver) stop();
    options.onChange?.();
    if (isOver) options.onComplete?.();
  });
  const stopWatching = node.on('destroy', stop);
  running.set(node, stop);

  function stop(): void {
    stopTicking();
    stopWatching();
    running.delete(node);
  }
}
