/*
 * Runs the cascade against a small platform held in memory, whose answers come from `frameworks`
 * and from `terms` by category code. Both `terms` and the cascade are made anew before each test,
 * so a test may replace an entry to delay, refuse or translate an answer. Tests that choose by
 * hand call `load` first, while `restore` brings the frameworks itself.
 */
import type { Framework, FrameworkService, FrameworkUtilService, GetFrameworkCategoryTermsRequest } from '@sdk';
import { defer } from 'rxjs';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { FrameworkCascade } from './framework-cascade';

const term = (name: string) => ({ identifier: name, code: name.toLowerCase(), name });
/**
 * Neither has `categories`, which the cascade takes to mean that boards and subjects exist, so
 * both are asked for.
 */
const frameworks: Framework[] = [
  { identifier: 'north', name: 'North' },
  { identifier: 'early', name: 'Early Years' },
];

/** Answers of the platform by category; a test holds one back by putting a promise here. */
let terms: Record<string, (request: GetFrameworkCategoryTermsRequest) => unknown>;
let cascade: FrameworkCascade;

beforeEach(() => {
  terms = {
    board: () => [term('South'), term('North')],
    medium: () => [term('Hindi'), term('Urdu')],
    // Classes are named after the codes of the chosen media: "hindi" gives "hindi 1", in lower
    // case even as a name.
    gradeLevel: ({ selectedTermsCodes }) => selectedTermsCodes!.map((medium) => term(`${medium} 1`)),
    subject: () => [term('Science')],
  };
  cascade = new FrameworkCascade(
    {
      getFrameworkDetails: ({ frameworkId }: { frameworkId: string }) =>
        defer(async () => frameworks.find(({ identifier }) => identifier === frameworkId)),
    } as unknown as FrameworkService,
    {
      getActiveChannelSuggestedFrameworkList: () => defer(async () => frameworks),
      // The entry is looked up when the request is subscribed to, so one replaced after the
      // cascade was built still counts.
      getFrameworkCategoryTerms: (request: GetFrameworkCategoryTermsRequest) =>
        defer(async () => terms[request.currentCategoryCode]!(request)),
    } as unknown as FrameworkUtilService,
    () => 'en',
  );
});

describe('the cascade of framework, board, medium, class and subject', () => {
  it('takes the board of the framework, and fills one list after the other', async () => {
    await cascade.load();
    await cascade.choose('syllabus', ['north']);
    expect(cascade.chosen.board()).toEqual(['north']);
    await cascade.choose('medium', ['hindi']);
    await cascade.choose('grade', ['hindi 1']);
    expect(cascade.namesOf('grade')).toEqual({ 'hindi 1': 'hindi 1' });
    expect(cascade.lists.subject()).toEqual([{ code: 'science', name: 'Science' }]);
  });

  it('takes the first board when none has the name of the framework', async () => {
    await cascade.load();
    await cascade.choose('syllabus', ['early']);
    // No board is called "Early Years", so the first in the list, South, is taken.
    expect(cascade.chosen.board()).toEqual(['south']);
    expect(cascade.lists.medium()).toHaveLength(2);
  });

  it('empties all below a changed choice at once', async () => {
    await cascade.load();
    await cascade.choose('syllabus', ['north']);
    await cascade.choose('medium', ['hindi']);
    await cascade.choose('grade', ['hindi 1']);
    // Not awaited on purpose: the levels below must be empty before any answer arrives.
    void cascade.choose('medium', ['hindi', 'urdu']);
    expect(cascade.chosen.grade()).toEqual([]);
    expect(cascade.lists.grade()).toEqual([]);
    expect(cascade.lists.subject()).toEqual([]);
  });

  it('shows what belongs to the latest choice, whichever answer comes last', async () => {
    await cascade.load();
    await cascade.choose('syllabus', ['north']);
    let answerLate: (terms: object[]) => void = () => {};
    const slow = new Promise<object[]>((resolve) => (answerLate = resolve));
    // Hindi's classes wait for `answerLate`, while Urdu's come at once. The older answer thus
    // arrives last and must be dropped.
    terms['gradeLevel'] = ({ selectedTermsCodes: [medium] = [] }) => (medium === 'hindi' ? slow : [term('Urdu 1')]);
    const first = cascade.choose('medium', ['hindi']);
    await cascade.choose('medium', ['urdu']);
    answerLate([term('Hindi 1')]);
    await first;
    expect(cascade.chosen.medium()).toEqual(['urdu']);
    expect(cascade.lists.grade()).toEqual([{ code: 'urdu 1', name: 'Urdu 1' }]);
  });

  it('takes a choice back whose list can not be had', async () => {
    await cascade.load();
    // Only the first request fails, so the same choice can succeed when it is made again.
    terms['medium'] = vi
      .fn()
      .mockRejectedValueOnce(new Error('offline'))
      .mockResolvedValue([term('Hindi')]);
    await expect(cascade.choose('syllabus', ['north'])).rejects.toThrow('offline');
    expect(cascade.chosen.syllabus()).toEqual([]);
    await cascade.choose('syllabus', ['north']);
    expect(cascade.lists.medium()).toHaveLength(1);
  });

  it('finds the board by its stored name when only the board has a translation', async () => {
    // The translated name comes only with a language. The board is matched to the framework, and
    // its stored name read, without one.
    terms['board'] = ({ language }) => [term('South'), { ...term('North'), ...(language && { name: 'Uttar' }) }];
    await cascade.load();
    await cascade.choose('syllabus', ['north']);
    expect(cascade.chosen.board()).toEqual(['north']);
    expect(await cascade.storedNamesOf('board')).toEqual(['North']);
  });

  const whole = { syllabus: ['north'], board: ['north'], medium: ['urdu'], grade: ['urdu 1'], subject: ['science'] };
  const none = { syllabus: [], board: [], medium: [], grade: [], subject: [] };

  // Each row changes one level of `whole`. "urdu 9" is unknown, so the class isn't chosen even
  // though "urdu 1" exists; an unknown subject is merely left out. The stored board is never read.
  it.each([
    ['a whole profile', {}, whole],
    ['the board from the framework', { board: ['south', 'north'] }, whole],
    ['the subjects that are still there', { subject: ['latin', 'science'] }, whole],
    ['nothing from an unknown class on', { grade: ['urdu 1', 'urdu 9'] }, { ...whole, grade: [], subject: [] }],
    ['nothing of a framework that is no longer suggested', { syllabus: ['west'] }, none],
  ])('restores %s', async (_, stored, expected) => {
    await cascade.restore({ ...whole, ...stored });
    expect(cascade.selection()).toEqual(expected);
  });

  it('restores nothing once the user has started again', async () => {
    const restoring = cascade.restore(whole);
    // The reset comes while `restore` still waits for the frameworks. Their list is filled all the
    // same, but the changed turn stops it before its first choice.
    cascade.reset();
    await restoring;
    expect(cascade.selection()).toEqual(none);
    expect(cascade.lists.syllabus()).toHaveLength(2);
  });
});
