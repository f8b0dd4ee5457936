import { listOf, textOf } from '../document/attributes';
import type { DocumentRecord, StageRecord } from '../document/types';
import { isPresent } from '../expressions/values';

export type Side = 'next' | 'previous';

/** The id of the stage to which a stage's "next" or "previous" leads, if it has one. */
export function neighbourOf(stages: StageRecord[], stage: StageRecord, side: Side): string | undefined {
  const named = textOf(listOf(stage.param).find(({ name }) => name === side)?.value);
  return named ? stageFor(stages, named, textOf(stage.id), side) : undefined;
}

/** The id as it is; for a stage that doesn't exist, or leads to itself, the neighbour in the document. */
export function stageFor(stages: StageRecord[], named: string, from: string, side: Side): string | undefined {
  const ids = stages.map(({ id }) => textOf(id));
  if (named !== from && ids.includes(named)) return named;
  // Stages that only lend their elements to others have no parameters, and are never shown.
  const lenders = stages.map((stage) => textOf(stage.extends));
  const shown = ids.filter((id, index) => id === from || stages[index].param || !lenders.includes(id));
  const place = shown.indexOf(from);
  return place < 0 ? undefined : shown[place + (side === 'next' ? 1 : -1)];
}

/** No author stacks more. Each of thousands of stages with all of the others would keep the app from answering. */
const MOST_BASES = 10;

/** A stage, the one that it extends, the one that that extends, and so on. */
export function lineageOf(stages: StageRecord[], stage: StageRecord): StageRecord[] {
  const lineage = [stage];
  while (lineage.length <= MOST_BASES) {
    const wanted = textOf(lineage.at(-1)?.extends);
    const base = wanted ? stages.findLast(({ id }) => textOf(id) === wanted) : undefined;
    if (!base || lineage.includes(base)) break;
    lineage.push(base);
  }
  return lineage;
}

/** A stage with all that its base declares after its own. Of two plain values, such as a width, its own stays. */
export function mergeStages<Stage extends DocumentRecord>(stage: Stage, base: DocumentRecord): Stage {
  const merged = new Map(Object.entries(stage));
  for (const [field, inherited] of Object.entries(base)) {
    const own = merged.get(field);
    if (field === 'id') continue;
    if (!isPresent(own) || own === '') merged.set(field, inherited);
    else if (typeof own === 'object') merged.set(field, [own, inherited].flat());
  }
  const result = Object.fromEntries(merged);
  // An element reads `event` only when it has no `events`, and the two records may have chosen differently.
  if (stage['event'] && !stage['events'] && base['events'])
    result['events'] = [{ event: stage['event'] }, base['events']].flat();
  if (base['event'] && !base['events'] && stage['events'])
    result['events'] = [stage['events'], { event: base['event'] }].flat();
  return result as Stage;
}
