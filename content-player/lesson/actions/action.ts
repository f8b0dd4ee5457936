import type { ActionRecord } from '../document/types';
import type { Plugin } from '../elements/element';

/** Called when a command has finished. Only "success" lets the actions that wait for it run. */
export type Completion = (response: { status: string }) => void;

/** A declared action on its way to its command. Every firing has a copy of its own. */
export interface Action extends ActionRecord {
  /** The id of the element that declared it. */
  pluginId?: string;
  /** That element itself: another one may have its id. */
  source?: Plugin;
  /** Set when there is no `asset`: the element itself is meant. */
  target?: Plugin;
  /** The target, when `asset` names no element. */
  pluginObj?: Plugin;
  stageId?: string;
  stageInstanceId?: string;
  /** The "data-" fields, in lower case and without the prefix. */
  dataAttributes?: Record<string, unknown>;
  /** Run with this action. */
  siblings?: Action[];
  /** Run when this action has completed. */
  children?: Action[];
  cb?: Completion;
}
