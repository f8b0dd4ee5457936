import { listOf, textOf } from '../document/attributes';
import type { DocumentRecord, StageRecord } from '../document/types';
import { isPresent } from '../expressions/values';

/** The id of the stage that a record names as its "next" or its "previous". */
export function neighbourOf(stage: StageRecord, side: 'next' | 'previous'): string | undefined {
  return textOf(listOf(stage.param).find(({ name }) => name === side)?.value) || undefined;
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
