import { AppLables } from '../core/texts';
import { showToaster } from '../player/toast';
import type { StagePlugin } from './elements/stage';

/** Milliseconds. The message goes with its stage. */
const LONG = 200_000;

/** Says that a plugin from outside has failed. The learner can go on, but the stage doesn't count as done. */
export function reportFault(stage: StagePlugin | undefined, ...details: string[]): void {
  showToaster('error', [AppLables.brokenPart, ...details].join('<br/>'), { timeOut: LONG });
  stage?.markBroken();
}
