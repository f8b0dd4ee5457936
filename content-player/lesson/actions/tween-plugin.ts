/*
 * Turns the declared steps into target values once, when the animation is built, and hands these
 * stored steps to `tween` each time it is played. AnimationManager starts the playing and counts
 * the completions, so the callback must be called for the action to complete.
 */
import { isRecord } from '../../core/config';
import { contentOf, dataOf, flagOf, listOf, numberOf } from '../document/attributes';
import type { TweenRecord } from '../document/types';
import type { Plugin } from '../elements/element';
import { tween, type SceneNode, type TweenStep } from '../scene';
import type { Completion } from './action';
import { AnimationManager, AnimationPlugin } from './animation-manager';

/** Moves, resizes and rescales an element, step by step. */
export class TweenPlugin extends AnimationPlugin<TweenRecord> {
  private steps: TweenStep[] = [];

  /** The steps count from the element's box and scale of this moment, however often they are played. */
  override initPlugin(data: TweenRecord, element: Plugin): void {
    const node = nodeOf(element);
    this.steps = listOf(data.to).map((step) => {
      // The values come from `__cdata`, else from the step's content, else from the fields of the
      // step itself.
      const values = dataOf(step.__cdata ?? (contentOf(step) || step));
      if (!isRecord(values)) throw new Error('A step of the tween has no values.');
      const { x, y, w: width, h: height } = element.getRelativeDims(values);
      const to: TweenStep['to'] = { ...values, x, y, width, height };
      // Declared scales are factors: 1.5 on a node already at 2 gives 3. An axis that is not
      // declared stays out of the step, so the tween gets no target for it.
      for (const axis of ['scaleX', 'scaleY'] as const) if (axis in to) to[axis] = node[axis] * numberOf(to[axis], 1);
      return { to, duration: step.duration, ease: step.ease };
    });
  }

  override animate(element: Plugin, callback: Completion = () => console.info('Tween execution completed.')): void {
    const node = nodeOf(element);
    tween(node, this.steps, {
      loop: flagOf(this._data.loop),
      onChange: flagOf(this._data.widthChangeEvent) ? () => AnimationManager.widthHandler(undefined, node) : undefined,
      onComplete: () => callback({ status: 'success' }),
    });
  }
}

function nodeOf(element: Plugin): SceneNode {
  if (!element._self) throw new Error(`The element "${element._id}" draws nothing that could move.`);
  return element._self;
}
