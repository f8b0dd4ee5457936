/*
 * Chooses the questions of one play and readies their options. For each set it picks positions,
 * shuffled or in order, takes as many as the set's count allows, and numbers each item by its
 * place across all sets. Options are filtered, ordered and named before the item joins the
 * selection, and the total is cut last.
 */
import { isRecord } from '../../core/config';
import { flagOf, listOf, numberOf } from '../document/attributes';
import type { Flag, Many, Numeric } from '../document/types';
import { typeOfItem } from '../evaluators/evaluators';
import type { Item, ItemOption } from '../evaluators/item';
import { memberOf } from '../expressions/values';
import type { ControllerData, FeedbackMessage } from './controller';

export interface ItemData extends ControllerData {
  item_sets?: Many<{ id: string; count?: Numeric }>;
  items?: Record<string, Item[]>;
  total_items?: Numeric;
  shuffle?: Flag;
  optionShuffle?: Flag;
  subject?: string;
  max_score?: Numeric;
  feedback?: Many<{ range?: { min?: Numeric; max?: Numeric }; message?: FeedbackMessage }>;
}

/** Draws the items of one play from their sets. It writes into them: give it a copy. */
export function selectItems(data: ItemData): Item[] {
  // A set keeps an item once, even when two entries draw it.
  const selection = new Set<Item>();
  let offset = 0;
  for (const { id, count } of listOf(data.item_sets)) {
    const items = memberOf(data.items, id);
    if (!Array.isArray(items)) continue;
    // Positions are shuffled instead of items, so that each item's original place is still known
    // for its number.
    const positions = flagOf(data.shuffle, true) ? shuffled([...items.keys()]) : [...items.keys()];
    // No count draws nothing, and one that is too large takes the whole set. A negative count
    // would make slice() cut from the end, hence the lower bound.
    for (const position of positions.slice(0, Math.max(numberOf(count, 0), 0))) {
      const item: unknown = items[position];
      if (!isRecord(item)) continue;
      prepareOptions(item, flagOf(data.optionShuffle, true));
      selection.add(Object.assign(item, { qindex: offset + position + 1 }));
    }
    // Grows by the whole set, not by what was drawn: after a set of three, the next begins at 4.
    offset += items.length;
  }
  // A total of 0 or none becomes undefined, which keeps all.
  return [...selection].slice(0, numberOf(data.total_items) || undefined);
}

function prepareOptions(item: Item, shuffle: boolean): void {
  const type = typeOfItem(item);
  if (type === 'mcq' || type === 'mmcq') arrange(item.options, shuffle);
  if (type !== 'mtf') return;
  // The left side keeps its order; shuffling the right side is enough to mix the pairs.
  arrange(item.lhs_options, false);
  arrange(item.rhs_options, shuffle);
}

/** Puts options into the order in which they are shown, and names them for the reports. */
function arrange(options: ItemOption[] | undefined, shuffle: boolean): void {
  if (!Array.isArray(options)) return;
  options.splice(0, options.length, ...options.filter(isRecord));
  // Must come before the naming, which records the positions as shown.
  if (shuffle) shuffled(options);
  options.forEach((option, position) => {
    const value = (option.value = isRecord(option.value) ? option.value : {});
    // An existing name stays. Otherwise the first content present is used, and an option without
    // any goes by its position: the second is "option1".
    value.resvalue ??= value.asset ?? value.text ?? value.image ?? value.count ?? value.audio ?? `option${position}`;
    value.resindex = position;
  });
}

/** Shuffles in place; every order is equally likely. */
function shuffled<T>(list: T[]): T[] {
  for (let last = list.length - 1; last > 0; last--) {
    // The range includes `last` itself, so an element can stay where it is. Three elements have 3
    // * 2 = 6 ways to be picked, one for each order.
    const picked = Math.floor(Math.random() * (last + 1));
    [list[last], list[picked]] = [list[picked], list[last]];
  }
  return list;
}
