/** Whole percent from 0 to 100, never rounded up; 0 for what are no counts. */
export function completionPercentage(leafNodesCount: number | string | undefined, progress: number): number {
  const total = Number(leafNodesCount);
  return total ? Math.min(Math.floor((progress * 100) / total), 100) || 0 : 0;
}
