import { Directive, input, Pipe, type PipeTransform } from '@angular/core';

const GROUP_SIZE = 20;

export interface CardGroup<T> {
  /** The place of its first item in the whole list. */
  start: number;
  items: readonly T[];
}

/** Cuts a list that can be long into groups, each for one `qvCardGroup`. */
@Pipe({ name: 'inGroups' })
export class InGroupsPipe implements PipeTransform {
  transform<T>(list: readonly T[]): CardGroup<T>[] {
    return Array.from({ length: Math.ceil(list.length / GROUP_SIZE) }, (_, index) => {
      const start = index * GROUP_SIZE;
      return { start, items: list.slice(start, start + GROUP_SIZE) };
    });
  }
}

/**
 * Cards below each other that the browser skips while they are far from the screen; keys and screen readers still reach
 * them. Card by card this would gain nothing: the browser checks everything that it may skip in every frame.
 * Margins do not collapse between two groups: give each card a margin below it only.
 */
@Directive({
  selector: '[qvCardGroup]',
  host: {
    // The first group is always drawn, so a short list has its true height from the start.
    '[style.content-visibility]': 'qvCardGroup().start ? "auto" : null',
    '[style.contain-intrinsic-block-size]': '"auto " + qvCardGroup().items.length * cardHeight() + "px"',
    // Room for the cards' shadows.
    style: 'overflow-clip-margin: 8px',
  },
})
export class CardGroupDirective {
  readonly qvCardGroup = input.required<CardGroup<unknown>>();
  /** In pixels: a guess that holds until the group has been drawn. */
  readonly cardHeight = input(89);
}
