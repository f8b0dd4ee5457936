// What each kind of question unit tells of its question (`params`) and of the learner's answer (`resvalues`).

export interface Tuple {
  params: Record<string, string>[];
  resvalues: Record<string, string>[];
}

interface Item {
  text?: string;
  image?: string;
  audio?: string;
}
type Matchable = Item & { mapIndex: number };

/** The question unit that has just been answered. */
export interface AnsweredUnit {
  _manifest: { id: string };
  _question: {
    data: { answer: string[]; option: { optionsLHS: Item[]; optionsRHS: Matchable[] } };
    config: { evalUnordered?: boolean };
  };
  /**
   * Keyed by the place of the left-hand option, counted from 0; the value is the right-hand option
   * put there.
   */
  _selectedAnswers: Record<string, Matchable>;
}

/**
 * `this` is the logger that holds the unit. A handler only adds to the tuple's two lists, and may
 * throw when the result doesn't fit.
 */
type Handler<Result> = (this: { _plugin: AnsweredUnit }, result: Result, tuple: Tuple) => void;

/** An entry under its position, which is counted from 1. */
const at = <Value>(index: number, value: Value) => ({ [index + 1]: value });
const position = (index: number) => String(index + 1);
const listed = (items: Item[]) => items.map((item, index) => at(index, generateTelemetryTupleValue(item)));

export function generateTelemetryTupleValue({ text, image, audio }: Item): string {
  // Keeps the words of the markup only: "<b>Two</b>" becomes "Two".
  const plain = text && new DOMParser().parseFromString(text, 'text/html').body.textContent;
  // JSON leaves out what is undefined, so empty parts vanish: an item with nothing but the image
  // "a.png" gives {"image":"a.png"}.
  return JSON.stringify({ text: plain || undefined, image: image || undefined, audio: audio || undefined });
}

export const ftbPatchHandler: Handler<{ values: { key?: string }[] }> = function ({ values }, { params, resvalues }) {
  const { data, config } = this._plugin._question;
  params.push(...data.answer.map((text, index) => at(index, JSON.stringify({ text }))));
  params.push({ eval: config.evalUnordered ? 'unorder' : 'order' });
  // A blank left empty is skipped, but the others keep their positions: the keys "x", "" and "z"
  // are told under 1 and 3.
  resvalues.push(...values.flatMap(({ key }, index) => (key ? [at(index, JSON.stringify({ text: key }))] : [])));
};

type Choice = { state: { options: (Item & { isCorrect?: boolean })[]; val?: number } };

export const mcqPatchHandler: Handler<Choice> = function ({ state: { options, val = -1 } }, { params, resvalues }) {
  // Only the first option marked correct is told. If that is the second one, the answer reads
  // {"correct":["2"]}.
  const correct = [position(options.findIndex(({ isCorrect }) => isCorrect))];
  params.push(...listed(options), { answer: JSON.stringify({ correct }) });
  // With nothing chosen, `val` is -1, no option is found and `resvalues` stays empty. `Number`
  // keeps the position a sum: a "1" in text form would otherwise end up under 11 instead of 2.
  if (options[val]) resvalues.push(at(Number(val), generateTelemetryTupleValue(options[val])));
};

type Matches = { state: { val?: { rhs_rearranged?: number[] }; rhs_rendered: Matchable[] } };

export const mtfPatchHandler: Handler<Matches> = function ({ state }, { params, resvalues }) {
  const { optionsLHS, optionsRHS } = this._plugin._question.data.option;
  const lhs = JSON.stringify(listed(optionsRHS.map((_, index) => optionsLHS[index])));
  const answer = { lhs: optionsRHS.map((_, index) => position(index)), rhs: [] as string[] };
  // `mapIndex` is the left-hand place, from 1, that a right-hand option belongs to. For the values
  // 2, 1, 3 in the order of the options, `rhs` becomes "2", "1", "3": the first on the left goes
  // with the second on the right.
  optionsRHS.forEach(({ mapIndex }, index) => (answer.rhs[mapIndex - 1] = position(index)));
  params.push({ lhs }, { rhs: JSON.stringify(listed(optionsRHS)) }, { answer: JSON.stringify(answer) });

  // A number that no option has makes this throw, and the logger's own method then reports the
  // result.
  const valueAmong = (options: Matchable[], wanted: number) =>
    generateTelemetryTupleValue(options.find(({ mapIndex }) => mapIndex === wanted)!);
  // The order kept in the state comes first, even an empty one; the unit's selected answers count
  // only where the state has none.
  const matches =
    state.val?.rhs_rearranged?.map((mapIndex, index) => at(index, valueAmong(state.rhs_rendered, mapIndex))) ??
    Object.entries(this._plugin._selectedAnswers).map(([left, { mapIndex }]) =>
      at(Number(left), valueAmong(optionsRHS, mapIndex)),
    );
  resvalues.push({ lhs }, { rhs: JSON.stringify(matches) });
};

type Words = { state: { keys: (Item & { id: number })[]; val: Item[] } };

export const reorderPatchHandler: Handler<Words> = function ({ state: { keys, val } }, { params, resvalues }) {
  params.push(...listed(keys), { answer: JSON.stringify({ seq: keys.map(({ id }) => position(Number(id))) }) });
  // A word may stand twice in a sentence.
  const taken = new Set<number>();
  for (const word of val) {
    // Takes the first key with this text that is still free. With the keys "the", "cat", "the", an
    // answer of "the", "the" is told under 1 and 3.
    const index = keys.findIndex(({ text }, place) => text === word.text && !taken.has(place));
    taken.add(index);
    resvalues.push(at(index, generateTelemetryTupleValue(word)));
  }
};

type Sequence = { state: { val: { seq_rearranged: number[] }; seq_rendered: (Item & { sequenceOrder: number })[] } };

export const sequencePatchHandler: Handler<Sequence> = function ({ state }, { params, resvalues }) {
  const { val, seq_rendered: shown } = state;
  const placeOf = (order: number) => shown.findIndex(({ sequenceOrder }) => sequenceOrder === order);
  // Tells where on the screen the first, second and further items of the right order stand. Shown
  // with the orders 3, 1, 2, they give "2", "3", "1".
  const seq = val.seq_rearranged.map((_, index) => position(placeOf(index + 1)));
  params.push(...listed(shown.slice(0, seq.length)), { answer: JSON.stringify({ seq }) });
  // `seq_rearranged` lists orders as the learner put them. With the same items shown, 1, 3, 2 is
  // told under the positions 2, 1, 3, in that sequence.
  resvalues.push(
    ...val.seq_rearranged.map(placeOf).map((index) => at(index, generateTelemetryTupleValue(shown[index]))),
  );
};
