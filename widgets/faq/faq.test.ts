/*
 * Draws the FAQ widget with two entries and follows what a reader's taps send out by two ways: the
 * outputs, gathered in `told`, and `postMessage` to the parent window, gathered in `posted`.
 * Opening and closing an entry reaches the outputs alone, while feedback reaches both with the
 * same records. `questions` sets up the spy before it draws, so no real message leaves the test.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { staticData } from '../samples';
import { draw } from '../testing';

const ENTRY = { topic: 'Why?', description: '<b>So</b><script>steal()</script>' };

async function questions(settings = '') {
  // `calls` is a live array: it is empty here and fills as the test taps, so it can be handed out
  // before anything has happened.
  const posted = vi.spyOn(window.parent, 'postMessage').mockReturnValue().mock.calls;
  // The second entry is a copy, which keeps ENTRY as it was for the expected records even if the
  // widget writes to its own data.
  const faqs = [{ topic: '{{APP_NAME}} or {{APP_NAME}}?', description: 'Use {{APP_NAME}}.' }, { ...ENTRY }];
  const outputs = ['toggleGroup', 'yesClicked', 'noClicked', 'submitClicked'].map(
    (name) => `(${name}Event)="tell($event.data)"`,
  );
  // In the markup `&amp;` stands for `&`, so the name is `A$&`. As a replacement string `$&` would
  // insert the matched text; the test expects it literally.
  const drawn = await draw(`<qv-faq [data]="given()" appName="A$&amp;" ${settings} ${outputs.join(' ')} />`, {
    ...staticData,
    faqs,
  });
  return { ...drawn, posted };
}

afterEach(() => vi.restoreAllMocks());

it('names the app once in each text, opens one entry at a time, and posts nothing for that', async () => {
  const { texts, tap, told, posted } = await questions();
  await tap('.topic');
  expect(texts('.topic, .answer')).toEqual(['A$& or {{APP_NAME}}?', 'Use A$&.', 'Why?']);
  await tap('.topic', 1);
  expect(texts('.answer')).toEqual(['So']);
  await tap('.topic', 1);
  expect(texts('.answer')).toEqual([]);
  expect(told.map(({ position, isOpened }) => `${position} ${isOpened}`)).toEqual(['0 true', '1 true', '1 false']);
  expect(posted).toEqual([]);
});

it.each([
  ['', location.origin],
  ['parentOrigin="https://host.example.org"', 'https://host.example.org'],
])('posts feedback to one origin, and asks afresh after a toggle (%#)', async (settings, origin) => {
  const { tap, all, told, posted, texts } = await questions(settings);
  await tap('.topic', 1);
  await tap('.feedback button');
  await userEvent.fill(all('textarea')[0], 'More, please');
  await tap('.feedback button');
  expect(texts('.feedback')).toEqual([staticData.constants.thanksMsg]);
  await tap('.topic', 1);
  await tap('.topic', 1);
  // After the second toggle the buttons are back: index 0 answered no above, index 1 answers yes.
  await tap('.feedback button', 1);

  const records = [
    { action: 'no-clicked', position: 1, value: ENTRY },
    { action: 'submit-clicked', position: 1, value: { ...ENTRY, knowMoreText: 'More, please' } },
    { action: 'yes-clicked', position: 1, value: ENTRY },
  ];
  expect(posted).toEqual(records.map((record) => [record, origin]));
  expect(told.filter(({ action }) => action !== 'toggle-clicked')).toEqual(records);
});

it('leaves no half-written remark for the next question', async () => {
  const { tap, all } = await questions();
  await tap('.topic');
  await tap('.feedback button');
  await userEvent.fill(all('textarea')[0], 'More about this');
  await tap('.topic', 1);
  await tap('.feedback button');
  expect((all('textarea')[0] as HTMLTextAreaElement).value).toBe('');
});
