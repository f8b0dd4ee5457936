import { listOf, textOf } from '../document/attributes';
import type { ActionRecord, ElementRecord, EventRecord } from '../document/types';
import type { StagePlugin } from './stage';

/** An element's events, in whichever of the two forms it declares them. */
export const eventsOf = ({ events, event }: ElementRecord): EventRecord[] =>
  events ? listOf(events).flatMap((block) => listOf(block.event)) : listOf(event);

export const actionsOf = (events: EventRecord[]): ActionRecord[] => events.flatMap(({ action }) => listOf(action));

/** Reads the action's `asset_model` now: when the event fires, the template variable names another item. */
export function fixAsset(action: ActionRecord, stage: StagePlugin): void {
  if (!action.asset_model) return;
  action.asset = textOf(stage.getModelValue(action.asset_model));
  delete action.asset_model;
}
