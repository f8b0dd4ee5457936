import type { QuorvelSdk } from '@sdk';
import { RouterLinks } from '@src/app/constants';
import { button, control, openScreen, see, type Situation, type TestApp } from '@src/testing';
import { platformUrl } from '@src/testing/server';
import type { ContentDetailsNavState } from './nav-state';

type Opening = Omit<Situation, 'state'> & { state?: Partial<ContentDetailsNavState> };

/** Opens the page of a sample lesson, and doesn't wait for its record. */
export const beginLesson = (identifier: string, { state, ...situation }: Opening = {}): Promise<TestApp> =>
  openScreen(RouterLinks.CONTENT_DETAILS, { ...situation, state: { content: { identifier }, ...state } });

export async function openLesson(identifier: string, opening?: Opening): Promise<TestApp> {
  const app = await beginLesson(identifier, opening);
  await see(button('Rate'));
  return app;
}

/** Taps a button of the popup that is open. */
export const answer = (name: string) => control('dialog').getByRole('button', { name, exact: true }).click();

/** From now on the server offers this device another version of a lesson. */
export async function publishVersion(sdk: QuorvelSdk, id: string, pkgVersion: number): Promise<void> {
  const body = JSON.stringify({ device: sdk.deviceInfo.getDeviceID(), id, pkgVersion });
  await fetch(`${platformUrl}/_test/versions`, { method: 'POST', body });
}
