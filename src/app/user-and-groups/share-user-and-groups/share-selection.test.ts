/*
 * Plays strings of taps on a fresh `ShareSelection` and compares the ticked ids, users before
 * groups, each in the order of ticking.
 */
import { expect, test } from 'vitest';
import { ShareSelection } from './share-selection';

/**
 * `b` is in both groups, so its weight can reach 2; `E` can be ticked without any member.
 */
const GROUPS = new Map([
  ['G', ['a', 'b']],
  ['H', ['b']],
  ['E', []],
]);

// Small letters are users, capitals are groups, and "*" is "Select all".
test.each([
  ['a group ticks its members', 'G', 'abG'],
  ['a user of two groups stays until both are unticked', 'GHG', 'bH'],
  ['and then goes', 'GHGH', ''],
  ["a user's own tick outlasts the group's", 'aGG', 'a'],
  ['unticking a member unticks the groups, and leaves the others', 'GHb', 'a'],
  ['who was left over stays when the group comes and goes again', 'GaGG', 'b'],
  ['select all keeps what was ticked', 'cH*', 'cbaHGE'],
  ['select all twice is select all', '**', 'abcGHE'],
])('%s', (_, taps, ticked) => {
  const selection = new ShareSelection();
  for (const id of taps) {
    if (id === '*') selection.selectAll(['a', 'b', 'c'], GROUPS);
    else if (GROUPS.has(id)) selection.toggleGroupSelected(id, GROUPS.get(id)!);
    else selection.toggleUserSelected(id);
  }
  // In 'GHb', `b` weighs 2 after both groups; the third tap removes it and both groups, while `a`
  // keeps the 1 it got from `G`.
  expect([...selection.selectedUserList(), ...selection.selectedGroupList()].join('')).toBe(ticked);
});
