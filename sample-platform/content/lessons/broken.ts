import { button, heading, image, loading, on, part, pictures, plainPage, run, sounds, stage } from './parts';
import { text, themeOf, write, type WrittenLesson } from './parts';

/** Leaves a mark on the app's window, should it ever run. */
const ATTACK = 'top.attacked = true';
const MARKUP = `<script>${ATTACK}</script><img hidden src="data:," onerror="${ATTACK}">
  <p onclick="${ATTACK}"><a href="javascript:${ATTACK}">Win a prize</a></p>`;
const ESCAPES = [`stage.constructor.constructor('${ATTACK}')()`, 'stage.constructor.name', 'window.location.href'];

const traps = [
  { command: 'external', href: `javascript:${ATTACK}` },
  ...['init', 'destroy'].map((invoke) => run('custom', 'theme', { invoke })),
];

/** Tries every way to run code, to take a part of the player away, and to read outside its folder. */
export const hostile: WrittenLesson = {
  format: 'vkml',
  theme: themeOf('traps', [{ id: 'secret', src: '/assets/../../secret.png', type: 'image', preload: true }], {
    controller: { name: 'secret', type: 'data', id: '../../secret' },
    stage: [
      plainPage('#fdf1ee'),
      stage(
        'traps',
        { next: 'after', reply: 'Not tapped yet' },
        { set: ESCAPES.map((escape, i) => ({ param: `loot${i}`, scope: 'stage', 'ev-value': escape })) },
        heading('A Lesson Full of Traps'),
        image('secret', [80, 22, 9, 16]),
        part('div', [12, 24, 30, 16], { id: 'gameCanvas', __cdata: MARKUP }),
        part('div', [46, 24, 30, 16], { id: 'overlay', __cdata: MARKUP }),
        ...ESCAPES.map((_, i) => text('', [12, 40 + i * 6, 76, 6], { param: `loot${i}` })),
        text('', [12, 60, 76, 12], { id: 'reply', param: 'reply' }),
        button('Tap here', [36, 79, 28, 13], [...traps, ...write('reply', 'Tapped')]),
      ),
      stage('after', { previous: 'traps' }, {}, heading('The player is still there')),
    ],
  }),
};

/** Names a picture, a sound and data that neither the server nor its package holds. */
export const withLostFiles: WrittenLesson = {
  format: 'vkml',
  theme: themeOf('gaps', [...pictures('sun', 'moon'), ...sounds('song')], {
    controller: { name: 'facts', type: 'data', id: 'facts' },
    stage: [
      plainPage('#eaf6fd'),
      stage(
        'gaps',
        { next: 'after', reply: 'Not begun' },
        { ...loading('song'), event: on('enter', run('play', 'song'), ...write('reply', 'The moon is missing')) },
        heading('Sun and Moon'),
        image('sun', [22, 26, 22, 39]),
        image('moon', [56, 26, 22, 39]),
        text('', [12, 68, 76, 12], { model: 'facts.distance' }),
        text('', [12, 82, 76, 12], { id: 'reply', param: 'reply' }),
      ),
      stage('after', { previous: 'gaps' }, {}, heading('The end')),
    ],
  }),
  lost: ['moon.png', 'song.mp3'],
};

/** Its one stage is only a ground for others, and the stage that it names is not there. */
export const withoutStart: WrittenLesson = {
  format: 'vkml',
  theme: themeOf('first', [], { stage: [plainPage('#ffffff')] }),
};
