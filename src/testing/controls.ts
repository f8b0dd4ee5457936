import { expect, vi } from 'vitest';
import { type Locator, page } from 'vitest/browser';

type Role = Parameters<typeof page.getByRole>[0];
/** A text is the whole name. */
type Name = string | RegExp;

// While Ionic changes pages, both are there, and each may have its "Back". Playwright refuses to choose: so a tap waits for
// the one that stays.
const taps = prototypeWith('click', page.getByRole('button'));
const { click } = taps;
taps.click = async function (this: Locator, ...options) {
  await vi.waitUntil(() => this.elements().length < 2, { interval: 10 }).catch(() => undefined);
  return click.apply(this, options);
};

function prototypeWith(member: keyof Locator, object: Locator): Locator {
  return Object.hasOwn(object, member) ? object : prototypeWith(member, Object.getPrototypeOf(object));
}

/** The control of this role and name among those that a user can reach now. */
export const control = (role: Role, name?: Name): Locator => page.getByRole(role, { name, exact: true });

export const button = (name: Name) => control('button', name);
export const heading = (name: Name) => control('heading', name);
export const radio = (name: Name) => control('radio', name);
/** A select, whose name is its label followed by what is chosen. */
export const select = (label: string) => button(new RegExp(`^${label}`, 'i'));

let marks = 0;

/** This very element. Vitest's own locator of an element goes by its text, and loses it when that changes. */
export function located(element: Element): Locator {
  const mark = `located-${++marks}`;
  element.setAttribute('data-testid', mark);
  return page.getByTestId(mark);
}

/** Waits until it is shown. A text may be a part of a longer one. */
export const see = (what: Locator | Name) => untilShown(what, true);

/** Waits until it is not shown. That is also so before it appears: first wait for something that comes after it. */
export const seeNo = (what: Locator | Name) => untilShown(what, false);

async function untilShown(what: Locator | Name, isWanted: boolean): Promise<void> {
  const locator = typeof what === 'string' || what instanceof RegExp ? page.getByText(what) : what;
  await vi.waitFor(() => {
    // A popover becomes a dialog only when it has risen: until then it would pass for gone.
    const isRising = locator.selector.includes('role=dialog') && !!document.querySelector('ion-popover:not([role])');
    const isShown = locator.elements().some((element) => element.checkVisibility());
    if (isWanted ? isShown : !isShown && !isRising) return;
    const fault = isWanted ? 'is not shown' : 'is still shown';
    throw new Error(`${locator.selector} ${fault}. The screen says:\n${document.body.innerText.slice(0, 1000)}`);
  });
}

/** Taps these entries in the list of a select that is open, and confirms. */
export async function pick(...entries: string[]): Promise<void> {
  const list = control('alertdialog');
  for (const entry of entries) {
    // The mark keeps a name in order on a page written from the right.
    const name = { name: `${entry}\u200e`, exact: true };
    await list.getByRole('radio', name).or(list.getByRole('checkbox', name)).click();
  }
  const shown = list.element();
  await list.getByRole('button').last().click();
  // The list of the next select may open by itself.
  await expect.poll(() => shown.isConnected).toBe(false);
}

export async function openSelect(label: string): Promise<void> {
  await expect.element(select(label)).toBeEnabled();
  // Ionic's own frame lies over the button and takes the tap.
  await located((select(label).element().getRootNode() as ShadowRoot).host).click();
}

/** Opens a select, taps these entries and confirms. */
export async function choose(label: string, ...entries: string[]): Promise<void> {
  await openSelect(label);
  await pick(...entries);
}
