import { inject, test } from 'vitest';
import { createServices } from '../api/testing/scripted-platform';
import { Library } from './testing/library';

const { sdkConfig } = createServices(inject('platformUrl'));
/** After a bigger change, give it a long day by `SEED=5 STEPS=300` before the command: each number has a day of its own. */
const { seed, steps } = inject('day');

test('after each step of a day, the phone holds what its user sees', { timeout: 120_000 + steps * 5000 }, async () => {
  const library = await Library.open(sdkConfig, seed);
  for (let step = 0; step < steps; step++) {
    await library.step();
    await library.check();
  }
});
