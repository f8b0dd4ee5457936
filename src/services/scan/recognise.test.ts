/*
 * Feeds scanned texts and links to `recognise` and compares all that it finds in them. The
 * patterns stand in for those of the platform, while content and certificate paths are found by
 * rules of the module itself. `toEqual` ignores undefined members, so each row names only what
 * must be set.
 */
import { expect, test, vi } from 'vitest';
import { recognise, type Recognised } from './recognise';

const SITE = 'https://school.example';
/**
 * Only the first alternative fills `quorvel`, which makes a code standard. It wants the end, "/",
 * "?" or "#" behind the code, so an encoded full stop has to be cut off first.
 */
const patterns = {
  zorvcode: '/zorv/(?<quorvel>[A-Z0-9]{5,8})(?=$|[/?#])|^(?<plain>[A-Z0-9]{6})$',
  identifier:
    '/play/quiz/(?<quizId>[^/?#]+)|/play/(?:content|collection)/(?<contentId>[^/?#]+)|/explore-course/course/(?<courseId>[^/?#]+)',
};
const lesson: Recognised = { link: { id: 'do_1', kind: 'contentId' }, contentId: 'do_1' };

// "/play/content/.." loses its dots as sentence marks and has no id left, whereas "..%2F.." is
// refused for starting with a dot.
test.each<[string, Recognised]>([
  [`${SITE}/zorv/WA7E03?utm_source=book`, { zorv: { code: 'WA7E03', isStandard: true } }],
  ['WA7E03', { zorv: { code: 'WA7E03', isStandard: false } }],
  [`${SITE}/play/content/do_1`, lesson],
  [`${SITE}/play/collection/do_1/`, lesson],
  [`${SITE}/play/content/do_1?referrer=utm_source%3Dapp&next=/a/b#top`, lesson],
  [`${SITE}/explore-course/course/c-1`, { link: { id: 'c-1', kind: 'courseId' }, contentId: 'c-1' }],
  [`${SITE}/public/any/content/do_1`, { contentId: 'do_1' }],
  [`${SITE}/public/#/content/do_1?from=book`, { contentId: 'do_1' }],
  [`${SITE}/play/quiz/q1`, { link: { id: 'q1', kind: 'quizId' } }],
  [`${SITE}/certs/42`, { certificateId: '42' }],
  [`${SITE}/zorv/WA7E03।`, { zorv: { code: 'WA7E03', isStandard: true } }],
  [`${SITE}/zorv/WA7E03%E0%A5%A4`, { zorv: { code: 'WA7E03', isStandard: true } }],
  [`${SITE}/play/content/do_1, `, lesson],
  [`${SITE}/play/content/do_1.`, lesson],
  [`${SITE}/play/content/..`, {}],
  [`${SITE}/play/content/..%2F..%2Fuser%2Fv1%2Fread`, {}],
  ['javascript:alert(1)//certs/42', {}],
  ['file:///device/certs/42', {}],
  ['\ufeffWA7E03\r\n', { zorv: { code: 'WA7E03', isStandard: false } }],
  [` ${SITE}/play/content/do_1 `, lesson],
  ['Two litres of milk', {}],
  ['', {}],
])('%s', (text, expected) => {
  expect(recognise(text, patterns)).toEqual(expected);
});

test('a megabyte of text is not searched', () => {
  expect(recognise(`${SITE}/zorv/WA7E03?${'a'.repeat(2 ** 20)}`, patterns)).toEqual({});
});

// The broken pattern throws and is logged, the missing one yields no groups, and the content path
// needs neither.
test("a pattern that is missing or doesn't compile leaves the other rules at work", () => {
  vi.spyOn(console, 'error').mockReturnValueOnce();
  expect(recognise(`${SITE}/play/content/do_1`, { zorvcode: '(?<code>[' })).toEqual({ contentId: 'do_1' });
});
