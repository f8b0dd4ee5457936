/*
 * Draws an accordion of two items, A open and B closed, and checks which are open after taps, keys
 * and calls from outside. Each item reports its `collapsedChange` through `tell`, so the order of
 * the reports is tested too.
 */
import { expect, it } from 'vitest';
import { userEvent } from 'vitest/browser';
import { draw } from '../testing';

/**
 * The body stands before the header on purpose: the item's slots decide the order, not the caller.
 */
const item = (name: string, state = '') => `
  <qv-accordion-item ${state} (collapsedChange)="tell('${name} ' + $event)">
    <qv-accordion-body>Body</qv-accordion-body>
    <qv-accordion-header><span class="title">${name}</span> not shown</qv-accordion-header>
  </qv-accordion-item>`;
const accordion = (mode: string) =>
  draw(`
    <qv-accordion #sections ${mode}>${item('A', 'expanded')}${item('B')}</qv-accordion>
    <button id="open" (click)="sections.openAll()"></button><button id="close" (click)="sections.closeAll()"></button>`);
const OPEN = '.expanded [aria-expanded=true]';

// In the first row, the tap on B closes all, which reports A true and B true, and then B opens
// with B false. A's initial `expanded` reports nothing.
it.each([
  ['', 'qv-accordion-header', ['B'], ['A true', 'B true', 'B false']],
  ['multi', 'qv-accordion-header', ['A', 'B'], ['B false']],
  ['', '#open', ['A'], []],
  ['multi', '#open', ['A', 'B'], ['A false', 'B false']],
  ['', '#close', [], ['A true', 'B true']],
])('in the mode "%s", after a tap on the last %s', async (mode, target, open, reports) => {
  const { tap, texts, told, all } = await accordion(mode);
  await tap(target, all(target).length - 1);
  expect([texts(OPEN), told]).toEqual([open, reports]);
});

it('follows Enter and Space, and a closed body takes no room', async () => {
  const { all, texts } = await accordion('');
  all('qv-accordion-header')[0].focus();
  await userEvent.keyboard('{Enter}');
  // Polled, since the row shrinks over a transition.
  await expect.poll(() => all('qv-accordion-body').map((body) => body.offsetHeight)).toEqual([0, 0]);
  await userEvent.keyboard('{Tab} ');
  await expect.poll(() => texts(OPEN)).toEqual(['B']);
});

it.each([
  ['false', false],
  ['TRUE ', true],
  ['', true],
  ['yes', false],
  [0, false],
  [1, true],
])('takes %j for `collapsed` as %s', async (value, collapsed) => {
  const { told } = await draw(`<qv-accordion>${item('A', '[collapsed]="given().value"')}</qv-accordion>`, { value });
  expect(told).toEqual([`A ${collapsed}`]);
});
