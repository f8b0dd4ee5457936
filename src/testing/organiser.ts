import { onTestFinished } from 'vitest';
import type { TestApp } from './app';
import { platformUrl } from './server';

const order = (control: string, settings: object) =>
  fetch(`${platformUrl}/_test/${control}`, { method: 'POST', body: JSON.stringify(settings) });

/** What the people who run the courses do. The phone is not told. */
export const organiser = {
  /** Changes a batch or makes one, as this phone finds it until the test ends: see the sample platform's README. */
  changeBatch({ sdk }: TestApp, id: string, changes: object) {
    const device = sdk.deviceInfo.getDeviceID();
    onTestFinished(async () => void (await order('batches', { device })));
    return order('batches', { device, id, ...changes });
  },

  /** Takes the user out of one batch, and puts her into another one. */
  move: ({ userId }: Pick<TestApp, 'userId'>, batches: { from?: string; to?: string }) =>
    order('enrolments', { userId, ...batches }),
};
