import { RouterLinks } from '@src/app/constants';
import {
  addClass,
  button,
  control,
  openScreen,
  type SampleClass,
  see,
  seeNo,
  type Situation,
  type TestApp,
} from '@src/testing';
import { firstValueFrom, throwError } from 'rxjs';
import { expect, onTestFinished, vi } from 'vitest';

export const WENT_WRONG = 'Something went wrong. Please try again.';

/** The users' screen on a phone with the sample class. */
export async function openUsers({
  arrange,
  ...situation
}: Omit<Situation<object>, 'arrange'> & {
  arrange?: (sdk: TestApp['sdk'], sample: SampleClass) => Promise<unknown>;
} = {}): Promise<SampleClass & { app: TestApp }> {
  let sample!: SampleClass;
  const app = await openScreen(RouterLinks.USER_AND_GROUPS, {
    ...situation,
    arrange: async (sdk) => {
      sample = await addClass(sdk);
      await arrange?.(sdk, sample);
    },
  });
  await see(row('Asha'));
  return { app, ...sample };
}

export const row = (name: string) => button(new RegExp(`^${name}`));
export const tick = (name: string) => control('checkbox', new RegExp(`^${name}`));

/** The names in the list of the page in front. */
export const names = () =>
  [...document.querySelectorAll('app-user-row .name')]
    .filter((name) => name.checkVisibility())
    .map((name) => name.textContent);

export async function openGroup(app: TestApp, name: string): Promise<void> {
  await button('Groups').click();
  await row(name).click();
  await app.expectRoute('user-and-groups/group-details');
  await see(control('button', /Student/));
}

/** Taps a button of the popup with this name, and waits until that is gone. */
export async function answer(popup: string | RegExp, name: string): Promise<void> {
  await control('dialog', popup).getByRole('button', { name, exact: true }).click();
  await seeNo(control('dialog', popup));
}

/** A menu is named after its first entry. Without `owner` it is that of the page's bar. */
export async function fromMenu(entry: string, owner?: string): Promise<void> {
  await button(owner ? `More: ${owner}` : 'More').click();
  await answer(/^Edit/, entry);
}

export async function expectMenu(app: TestApp, owner: string | undefined, entries: string[]): Promise<void> {
  await button(owner ? `More: ${owner}` : 'More').click();
  const menu = control('dialog', /^Edit/);
  await see(menu);
  const buttons = menu.getByRole('button').elements();
  expect(buttons.map(({ textContent }) => textContent)).toEqual(entries);
  app.pressBack();
  await seeNo(menu);
}

export async function membersOf({ sdk }: TestApp, groupId: string): Promise<string[]> {
  const members = await firstValueFrom(sdk.profileService.getAllProfiles({ groupId }));
  return members.map(({ handle }) => handle).sort();
}

export const storedGroups = ({ sdk }: TestApp) => firstValueFrom(sdk.groupService.getAllGroups());

/** The next call of this operation fails, as on a full phone. */
export function failOnce<Service extends object>(service: Service, operation: keyof Service): void {
  const spy = vi.spyOn(service as Record<string, () => unknown>, operation as string);
  spy.mockReturnValueOnce(throwError(() => new Error('The phone is full')));
  onTestFinished(() => spy.mockRestore());
}
