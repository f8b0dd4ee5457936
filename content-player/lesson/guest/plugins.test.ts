/*
 * Runs `pluginsOf` over small lesson documents and compares both of its lists, `needed` from the
 * stages and `named` with versions. The builders `media`, `plugins` and `questions` each fill a
 * different top-level key, so a row can spread several into one document without one overwriting
 * another.
 */
import { expect, test } from 'vitest';
import type { ThemeRecord } from '../document/types';
import { pluginsOf } from './plugins';

/**
 * `g` has to be here for the walk to go into groups. `org.drovan.overlay` has the dotted form of
 * an outside plugin, so only this list keeps it out of the results.
 */
const OWN = ['text', 'g', 'theme', 'org.drovan.overlay'];
const SET = 'org.drovan.questionset';
const UNIT = 'org.drovan.questionunit.mcq';
const media = (...sources: string[]) => ({ manifest: { media: sources.map((src) => ({ id: src, src })) } });
const plugins = (...named: [id: string, ver?: unknown][]) => ({
  'plugin-manifest': { plugin: named.map(([id, ver]) => ({ id, ver })) },
});
const questions = (...units: [pluginId: string, pluginVer?: unknown][]) => ({
  stage: [
    { id: 's', [SET]: { 'org.drovan.question': units.map(([pluginId, pluginVer]) => ({ pluginId, pluginVer })) } },
  ],
});

// In the row with many versions, 1.2 comes from the manifest list, 1.3 from the picture's address,
// then 1 and 1.1 from the questions. The picture counts only because the unit is named elsewhere;
// alone it gives nothing. The set has no version and so gets 1.0.
test.each<[string, ThemeRecord, needed: string[], named: string[]]>([
  ["the player's own elements", { stage: { id: 's', text: { x: 1 }, 'org.drovan.overlay': { x: 1 } } }, [], []],
  ['a list of plugins', plugins(['bell', 2], ['text', 1], ['../up', 1]), [], ['bell 2']],
  [
    'an element of the list',
    { ...plugins(['bell', 2]), stage: { id: 's', g: [{ bell: { ver: 3 } }] } },
    ['bell'],
    ['bell 2', 'bell 3'],
  ],
  ['a question set and its units', questions([UNIT, '1.1'], [UNIT]), [SET, UNIT], [`${SET} 1.0`, `${UNIT} 1.1`]],
  [
    'units by name',
    {
      stage: {
        id: 's',
        [SET]: { pluginId: SET, questions: { first: { pluginId: UNIT, data: { __cdata: { pluginId: 'a.b' } } } } },
      },
    },
    [SET, UNIT],
    [`${SET} 1.0`, `${UNIT} 1.0`],
  ],
  ['the address of a script', media(`/content-plugins/${UNIT}-1.1/renderer/plugin.js`), [], [`${UNIT} 1.1`]],
  ['the address of a picture', media(`content-plugins/${UNIT}-1.1/editor/assets/sun.png`), [], []],
  [
    'one plugin in many versions, of which the package has the first',
    {
      ...questions([UNIT, 1], [UNIT, '1.1']),
      ...plugins([UNIT, 1.2]),
      ...media(`content-plugins/${UNIT}-1.3/sun.png`),
    },
    [SET, UNIT],
    [`${UNIT} 1.2`, `${UNIT} 1.3`, `${UNIT} 1`, `${UNIT} 1.1`, `${SET} 1.0`],
  ],
  [
    'data that only looks like an element',
    { stage: { id: 's', param: { name: 'a', value: { 'a.b': { x: 1 } } }, event: { action: { pluginId: 'a.b' } } } },
    [],
    [],
  ],
  [
    'a question set that is there, but for a unit',
    { stage: { id: 's', 'org.drovan.overlay': { 'org.drovan.question': { pluginId: UNIT } } } },
    [UNIT],
    [`${UNIT} 1.0`],
  ],
  ['a template', { template: { id: 't', g: { [UNIT]: { ver: 2 } } } }, [], [`${UNIT} 2`]],
])('%s', (_, theme, needed, named) => {
  const found = pluginsOf(theme, (id) => OWN.includes(id));
  expect(found.needed).toEqual(needed);
  // The order counts too, since the best version has to come first.
  expect(found.named.map(({ id, ver }) => `${id} ${ver}`)).toEqual(named);
});
