import type { AxeResults, NodeResult, RunOptions } from 'axe-core';

/** Without them axe also describes each element that is right, which takes it most of its time. */
export const ONLY_FAULTS: RunOptions = { resultTypes: ['violations'] };

/** Colours of the design that are ours to use but not to change. Their contrast is not judged. */
const FIXED_COLOURS: string[] = [
  '#168e64',
  '#008840',
  '#07bc81',
  '#ffa11d',
  '#e55a28',
  '#ff4558',
  '#e76026',
  '#999999',
  '#979797',
];

/** What axe has found, one line for each element. */
export function accessibilityFaults({ violations }: Pick<AxeResults, 'violations'>): string[] {
  return violations.flatMap(({ id, nodes }) =>
    nodes
      .filter((node) => id !== 'color-contrast' || !hasFixedColour(node))
      .map(({ target, failureSummary }) => `${id} at ${target.flat().join(' ')}: ${failureSummary}`),
  );
}

const hasFixedColour = ({ any: [{ data }] }: NodeResult) =>
  FIXED_COLOURS.includes(data.fgColor) || FIXED_COLOURS.includes(data.bgColor);
