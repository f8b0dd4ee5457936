/*
 * Plays sample lessons from the platform's address and jumps to their stages one after another, to
 * prove that each gets built. Faults that the plugin manager collected on the way are checked once
 * at the end, together with the text on the page.
 */
import { expect, inject, it } from 'vitest';
import { LESSON, PATIENCE, playLesson } from '../testing/lesson';
import { contentRecord } from '../testing/play';
import type { StageRecord } from './document/types';
import type { PluginManager } from './plugin-manager';

it.each(['seed-story', 'ladoo-box', 'shapes-around', 'plant-gifts', 'water-journey', 'say-aloud'])(
  'builds every stage of the sample lesson %s without a fault',
  async (identifier) => {
    const streamingUrl = `${inject('platformUrl')}/content-files/${identifier}`;
    const content = contentRecord({ ...LESSON, identifier, isAvailableLocally: false, contentData: { streamingUrl } });
    const lesson = await playLesson({}, { content });
    // Stages without `param` are passed over.
    for (const { id } of lesson.api<StageRecord[]>('getAllStages').filter(({ param }) => param)) {
      await lesson.turn(() =>
        lesson.run({ command: 'transitionTo', asset: 'theme', value: id, transitionType: 'skip', duration: 10 }),
      );
      expect(lesson.stage._id).toBe(id);
      // The ground is the first.
      await expect.poll(() => lesson.stage._self.children.length, { ...PATIENCE, message: id }).toBeGreaterThan(1);
    }
    // Read from the lesson's window, as the import above brings in only the type and no registry
    // to ask.
    const elements: typeof PluginManager = Reflect.get(lesson.window, 'PluginManager');
    expect(elements.getErrors()).toEqual([]);
    expect(lesson.text()).not.toMatch(/fail/i);
  },
);
