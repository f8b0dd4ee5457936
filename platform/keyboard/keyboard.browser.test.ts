/*
 * Fakes the height of the visual viewport and compares what the two keyboard listeners pass on.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { onKeyboard, onKeyboardHeight } from './index';

test("the keyboard's height is told at each change, and a browser's bar is no keyboard", () => {
  const viewport = window.visualViewport!;
  const height = vi.spyOn(viewport, 'height', 'get');
  onTestFinished(() => height.mockRestore());
  const [heights, switches]: [number[], boolean[]] = [[], []];
  onTestFinished(onKeyboardHeight((covered) => heights.push(covered)));
  onTestFinished(onKeyboard((shown) => switches.push(shown)));

  // 56 stays under the least height of 150 and counts as 0, as before; the second 280 changes
  // nothing. The later 56 already reports 0, so the last step is silent.
  for (const covered of [56, 280, 280, 320, 56, 0]) {
    height.mockReturnValue(window.innerHeight - covered);
    viewport.dispatchEvent(new Event('resize'));
  }
  expect(heights).toEqual([280, 320, 0]);
  expect(switches).toEqual([true, false]);
});
