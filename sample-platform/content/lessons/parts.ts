import type { Json } from '../../http';

/** In percent of the parent. The player's arrows take the outer tenth of a stage on either side. */
export type Box = [x: number, y: number, w: number, h: number];
/** Elements with their types, the hindmost first. */
export type Parts = [type: string, record: Json][];

/** An interactive lesson that was written for itself. Its media are made by make/lesson-media.ts. */
export interface WrittenLesson {
  format: 'vkml' | 'json';
  theme: Json;
  /** The files of its controllers, by path. */
  data?: Record<string, Json>;
  /** The ids of its films that are also streamed. */
  streamed?: string[];
  /** The files under "assets/" that it names but doesn't have. */
  lost?: string[];
  /** What its sounds say, by their id. */
  speech?: Record<string, Speech>;
}

export interface Speech {
  language: string;
  /** Each with the millisecond at which it begins. */
  phrases: [start: number, words: string][];
}

export const COLOURS = { ink: '#1c2733', blue: '#0b63c5', green: '#17754c', red: '#c2410c', line: '#b8c4d0' };
export const WHOLE: Box = [0, 0, 100, 100];

export const at = ([x, y, w, h]: Box) => ({ x, y, w, h });
export const on = (type: string, ...action: Json[]): Json => ({ type, action });
export const run = (command: string, asset: string, more?: Json): Json => ({ command, asset, ...more });
export const goTo = (value: string, more?: Json): Json =>
  run('transitionTo', 'theme', { value, transitionType: 'skip', effect: 'fadeIn', duration: 200, ...more });
export const inline = (data: Json) => ({ __cdata: JSON.stringify(data) });
export const params = (values: Json): Json[] => Object.entries(values).map(([name, value]) => ({ name, value }));

export const part = (type: string, box: Box, more?: Json): Parts => [[type, { ...at(box), ...more }]];
export const image = (asset: string, box: Box, more?: Json): Parts => part('image', box, { asset, ...more });
export const card = (box: Box, more?: Json): Parts =>
  part('shape', box, { type: 'roundrect', fill: '#ffffff', stroke: COLOURS.line, ...more });

/** Centred in its box. Without words it shows its `model` or its `param`. */
export const text = (words: string, box: Box, more?: Json): Parts =>
  part('text', box, {
    ...{ fontsize: 60, color: COLOURS.ink, align: 'center', valign: 'middle' },
    ...(words && { __text: words }),
    ...more,
  });

export const heading = (words: string, more?: Json): Parts =>
  text(words, [12, 4, 76, 16], { fontsize: 68, weight: 'bold', color: COLOURS.blue, ...more });

export const button = (label: string, box: Box, actions: Json[], { fontsize = 52, ...more }: Json = {}): Parts => [
  ...part('shape', box, { type: 'roundrect', fill: COLOURS.blue, event: on('click', ...actions), ...more }),
  ...text(label, box, { fontsize, weight: 'bold', color: '#ffffff' }),
];

/** Changes the words of the text that shows the stage's parameter of its own id. */
export const write = (id: string, words: string): Json[] => [
  run('set', id, { param: id, scope: 'stage', 'param-value': words }),
  run('refresh', id),
];

/** A document lists elements type by type, so their order is kept in `z-index`. */
export function holding(record: Json, ...parts: Parts[]): Json {
  const holder = { ...record };
  for (const [i, [type, element]] of parts.flat().entries())
    holder[type] = [...(holder[type] ?? []), { 'z-index': i + 1, ...element }];
  return holder;
}

/** A stage on the ground that the stage "page" draws. `values` are its parameters. */
export const stage = (id: string, values: Json, more: Json, ...parts: Parts[]): Json =>
  holding(
    { id, ...at(WHOLE), extends: 'page', ...more, param: [...params(values), ...(more['param'] ?? [])] },
    ...parts,
  );

export const plainPage = (fill: string): Json =>
  holding({ id: 'page', ...at(WHOLE) }, part('shape', WHOLE, { type: 'rect', fill, 'z-index': -9 }));

export const pictures = (...ids: string[]): Json[] => ids.map((id) => ({ id, src: `assets/${id}.png`, type: 'image' }));
export const sounds = (...ids: string[]): Json[] => ids.map((id) => ({ id, src: `assets/${id}.mp3`, type: 'audio' }));
/** One that the lesson's package brings. */
export const plugin = (id: string, ver: string) => ({
  ...{ id, ver, type: 'plugin' },
  src: `content-plugins/${id}-${ver}/manifest.json`,
});
/** Has a stage load the media that only data names. */
export const loading = (...ids: string[]) => ({ manifest: { media: ids.map((assetId) => ({ assetId })) } });

export const themeOf = (startStage: string, media: Json[], more: Json): Json => ({
  ...{ id: 'theme', ver: '0.2', startStage, manifest: { media } },
  ...more,
});

/** The data of a controller that asks so many items of each set. */
export function itemSets(sets: Record<string, [count: number, items: Json[]]>, more?: Json): Json {
  const all = Object.entries(sets);
  const named = (id: string, items: Json[]) =>
    items.map((item, i) => ({ identifier: `${id}-${i + 1}`, qid: `${id}-${i + 1}`, qlevel: 'EASY', ...item }));
  return {
    item_sets: all.map(([id, [count]]) => ({ id, count })),
    total_items: all.reduce((sum, [, [count]]) => sum + count, 0),
    max_score: all.reduce((sum, [, [count, [item]]]) => sum + count * item['max_score'], 0),
    items: Object.fromEntries(all.map(([id, [, items]]) => [id, named(id, items)])),
    ...more,
  };
}

/** The cards that are dragged in a match. */
export const wordCards = (box: Box, cols: number, fontsize: number): Parts =>
  part(
    'options',
    box,
    holding(
      { options: 'rhs_options', layout: 'table', cols, marginX: 2 },
      card(WHOLE, { fill: '#ffe9b8', stroke: '#c98a2b' }),
      text('', WHOLE, { model: 'option.value.asset', fontsize }),
    ),
  );
