// `node tools/styles.mjs`, a part of the linter: finds what can't be seen in an English page of one component.
import { readdirSync, readFileSync } from 'node:fs';
import { pathToFileURL } from 'node:url';
import { compileString } from 'sass';

const FOLDERS = ['src/app', 'widgets'];
/** A component that refines a class of these families knows that it is a global one. */
const GLOBAL_FAMILIES = /^(qv|ion|page)[-_]/;

const toCss = (file, source = readFileSync(file, 'utf8')) =>
  compileString(source, { url: pathToFileURL(file), loadPaths: ['node_modules'] }).css.replace(/\/\*.*?\*\//gs, '');
const selectors = (css) =>
  [...css.matchAll(/([^{};]+){/g)].flatMap(([, list]) => list.replace(/:not\([^()]*\)/g, '').split(/,\s*/));

/** The classes that have a look of their own wherever they stand. */
export const globalClasses = (css = toCss('src/styles.scss')) =>
  new Set(selectors(css).flatMap((selector) => selector.trim().match(/^\.([\w-]+)(:\S*)?$/)?.[1] ?? []));

/** What is wrong with a component's styles, each with what to do instead. */
export function faultsOf(css, globals) {
  const sides = [...css.matchAll(/^\s*([\w-]+): ?(.*);/gm)]
    .filter(([, name, value]) => /\b(left|right)\b/.test(name) || /^(left|right)$/.test(value))
    .map(([line]) => `"${line.trim()}" isn't mirrored in Urdu: use inline-start, inline-end or "inset-inline".`);
  const classes = new Set(selectors(css).flatMap((selector) => selector.match(/(?<=\.)[a-z][\w-]*/gi) ?? []));
  const shared = [...classes]
    .filter((name) => globals.has(name) && !GLOBAL_FAMILIES.test(name))
    .map((name) => `".${name}" has global styles too, which get mixed in: give the component's class another name.`);
  return [...sides, ...shared];
}

function* componentStyles() {
  for (const folder of FOLDERS) {
    for (const name of readdirSync(folder, { recursive: true })) {
      const file = `${folder}/${name}`;
      if (/\.scss$/.test(file) && !file.startsWith('widgets/styles')) yield [file, toCss(file)];
      const inline = /\.ts$/.test(file) && readFileSync(file, 'utf8').match(/^ {2}styles: `(.*?)`/ms);
      if (inline) yield [file, toCss(file, inline[1])];
    }
  }
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) {
  const globals = globalClasses();
  const faults = [...componentStyles()].flatMap(([file, css]) =>
    faultsOf(css, globals).map((text) => `${file}: ${text}`),
  );
  for (const fault of faults) console.error(fault);
  process.exitCode = faults.length && 1;
}
