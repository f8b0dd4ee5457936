import type { Type } from '@angular/core';
import type { InputsOf } from '@src/services/popover.service';
import type { TextKey } from '@src/texts';

/** One component in one of its states. */
export interface Specimen {
  name: string;
  component: Type<unknown>;
  inputs: Record<string, unknown>;
  /** The classes of the box around it. A popover is opened with the same. */
  frame: string;
}

export type Translate = (key: TextKey, value?: string) => string;

export const specimen = <C>(name: string, component: Type<C>, inputs: InputsOf<C>, frame = ''): Specimen => ({
  name,
  component,
  inputs,
  frame,
});
