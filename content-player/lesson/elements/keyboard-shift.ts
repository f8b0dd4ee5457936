import { onKeyboard } from '../../host/keyboard';
import { pageElement } from '../../player/view';
import { rect, type SceneNode } from '../scene';

/** Pixels that stay free above the field that is being typed in. */
const HEADROOM = 8;

/** Moves a stage above the on-screen keyboard, and lets the learner drag it by as much. Answers how to stop. */
export function shiftForKeyboard(stage: SceneNode): () => void {
  let shift: { restY: number; stopDragging: (() => void)[] } | undefined;

  function hidden(): void {
    if (!shift) return;
    for (const stop of shift.stopDragging) stop();
    stage.y = shift.restY;
    shift = undefined;
  }

  function shown(height: number): void {
    const room = roomAboveField() - (shift ? stage.y - shift.restY : 0);
    hidden();
    const restY = stage.y;
    let grip = 0;
    stage.y = restY - Math.min(height, Math.max(room, 0));
    stage.hitArea ??= rect(0, 0, stage.width, stage.height);
    const stopDragging = [
      stage.on('mousedown', ({ stageY }) => (grip = stageY - stage.y)),
      stage.on('pressmove', ({ stageY }) => (stage.y = Math.min(Math.max(stageY - grip, restY + 1 - height), restY))),
    ];
    shift = { restY, stopDragging };
  }

  return onKeyboard({ shown, hidden });
}

/** How far the stage can rise before the focused field leaves the canvas at its top. */
function roomAboveField(): number {
  const field = document.activeElement;
  if (!field?.matches('input, textarea')) return Infinity;
  return field.getBoundingClientRect().top - pageElement('gameCanvas').getBoundingClientRect().top - HEADROOM;
}
