import type { ContainerNode } from './container';
import type { Pose, TransitionEffect } from './effects';
import type { SceneNode } from './node';
import { Ticker } from './ticker';

/** Shows one stage of a scene at a time. A stage that has left is destroyed. */
export class Director {
  /** The stage that is shown, or on its way in. */
  current?: SceneNode;
  /** Ends the running transition, without letting its stage enter. */
  private settle?: () => void;

  constructor(private readonly scene: ContainerNode) {}

  get isChanging(): boolean {
    return !!this.settle;
  }

  /**
   * When the effect is over, or at once without one or for the first stage, the old stage gets "sceneexit" and the new
   * one "sceneenter". A stage that is replaced on its way in never enters.
   */
  replace(entering: SceneNode, effect?: TransitionEffect): void {
    this.settle?.();
    const leaving = this.current;
    this.current = entering;
    this.scene.addChildAt(entering, effect?.entersBelow ? 0 : this.scene.children.length);
    if (leaving && effect && effect.duration > 0) return this.animate(leaving, entering, effect);
    if (leaving) dismiss(leaving);
    entering.dispatch('sceneenter');
  }

  /** Destroys the shown stage: the next one is a first stage again. */
  clear(): void {
    this.settle?.();
    this.current?.destroy();
    this.current = undefined;
  }

  private animate(leaving: SceneNode, entering: SceneNode, effect: TransitionEffect): void {
    const [poseLeaving, poseEntering] = [this.poser(leaving), this.poser(entering)];
    const show = (progress: number) => {
      const poses = effect.at(progress);
      poseLeaving(poses.leaving);
      poseEntering(poses.entering);
    };
    const start = performance.now();
    const stopTicking = Ticker.onTick((now) => {
      if (now - start < effect.duration) return show((now - start) / effect.duration);
      this.settle?.();
      entering.dispatch('sceneenter');
    });
    const stopWatching = entering.on('destroy', () => this.settle?.());
    this.settle = () => {
      this.settle = undefined;
      stopTicking();
      stopWatching();
      poseEntering();
      dismiss(leaving);
    };
    leaving.mouseEnabled = false;
    show(0);
  }

  /** Puts a stage into poses, counted from how it stands now. */
  private poser(stage: SceneNode): (pose?: Pose) => void {
    const { x, y, scaleX, scaleY, alpha } = stage;
    const { width, height } = this.scene;
    return ({ alpha: opacity = 1, scale = 1, shift = { x: 0, y: 0 } } = {}) => {
      stage.alpha = alpha * opacity;
      stage.scaleX = scaleX * scale;
      stage.scaleY = scaleY * scale;
      stage.x = x * scale + width * ((1 - scale) / 2 + shift.x);
      stage.y = y * scale + height * ((1 - scale) / 2 + shift.y);
    };
  }
}

function dismiss(stage: SceneNode): void {
  stage.dispatch('sceneexit');
  stage.destroy();
}
