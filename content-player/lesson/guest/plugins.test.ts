import { expect, test } from 'vitest';
import type { ThemeRecord } from '../document/types';
import { pluginsOf } from './plugins';

const OWN = ['text', 'theme', 'org.drovan.overlay'];
const SET = 'org.drovan.questionset';
const UNIT = 'org.drovan.questionunit.mcq';

test.each<[string, ThemeRecord, string[]]>([
  ["the player's own elements", { stage: { id: 's', text: { x: 1 }, 'org.drovan.overlay': { x: 1 } } }, []],
  [
    'a list of plugins',
    {
      'plugin-manifest': {
        plugin: [
          { id: 'bell', ver: 2 },
          { id: 'text', ver: 1 },
        ],
      },
    },
    ['bell 2'],
  ],
  [
    'a question set and its units',
    {
      stage: [
        { id: 's', [SET]: { 'org.drovan.question': [{ pluginId: UNIT, pluginVer: '1.1' }, { pluginId: UNIT }] } },
      ],
    },
    [`${SET} 1.0`, `${UNIT} 1.1`],
  ],
  [
    'the address of a file',
    { manifest: { media: [{ id: 'a', src: `/content-plugins/${UNIT}-1.1/renderer/plugin.js` }] } },
    [`${UNIT} 1.1`],
  ],
])('%s', (_, theme, expected) => {
  expect(pluginsOf(theme, (id) => OWN.includes(id)).map(({ id, ver }) => `${id} ${ver}`)).toEqual(expected);
});
