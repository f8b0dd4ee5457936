/*
 * Tries the project's own style and template checks on small snippets. The CSS ones call the tools
 * directly, while the template ones run ESLint with the project's configuration.
 */
import { ESLint } from 'eslint';
import { expect, it } from 'vitest';
import { faultsOf, globalClasses } from '../tools/styles.mjs';

it.each([
  ['margin-left: 8px', /margin-left.* isn't mirrored/],
  ['right: 0', /right.* isn't mirrored/],
  ['text-align: left', /text-align.* isn't mirrored/],
  ['margin-inline-start: 8px'],
])("a component's styles with %s", (declaration, fault?: RegExp) => {
  // With an empty set of global classes no name can clash, which leaves mirroring as the subject.
  const faults = faultsOf(`.own {\n  ${declaration};\n}`, new Set());
  expect(faults).toEqual(fault ? [expect.stringMatching(fault)] : []);
});

it("refuses a component's class that the global styles give a look too, unless its name says that it is theirs", () => {
  // `.title` isn't reported, as the globals style it only inside `.qv-card`.
  const globals = globalClasses('.bare, .bare:hover {\n}\n.qv-btn {\n}\n.qv-card .title {\n}');
  const faults = faultsOf('.list .bare:not(.open) {\n}\n.qv-btn {\n}\n.title {\n}', globals);
  expect(faults).toEqual([expect.stringMatching(/^"\.bare" .*another name/)]);
});

it.each([
  ['<p>Good morning</p>', 1],
  ['<p>{{ name() }} is here</p>', 1],
  ["<p>{{ isLate() ? 'Good evening' : '' }}</p>", 1],
  ['<input aria-label="Your name" />', 1],
  ["<p>{{ 'GOOD_MORNING' | translate }}: {{ name() }}</p>", 0],
  ['<p lang="en">Good <b>morning</b></p>', 0],
])('words in a template: %s', async (template, count) => {
  const eslint = new ESLint({ ruleFilter: ({ ruleId }) => ruleId === 'no-restricted-syntax' });
  // The path decides which configuration applies; `lintText` doesn't need the file to exist.
  const [{ messages }] = await eslint.lintText(template, { filePath: 'src/app/new/new.page.html' });
  expect(messages.map(({ message }) => message)).toEqual(Array(count).fill(expect.stringContaining('src/texts')));
});
