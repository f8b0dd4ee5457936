// Makes a built script smaller. Angular joins its chunks after it has minified them, which leaves long names and repeated
// code behind; and SQLite's script comes with parts that no bundler can tell are unused.
import { parseExpressionAt } from 'acorn';
import { minify } from 'terser';

/** Each part of SQLite's script is a function that is handed to this call. */
const SQLITE_PART = 'sqlite3ApiBootstrap.initializers.push(';
/** The parts that `platform/database` doesn't use, each known by a text that no other holds. */
const UNUSED_PARTS = [
  // Its own protocol for talking to a worker.
  '.initWorker1API=',
  // Virtual tables that are written in JavaScript.
  '.setupModule=',
  // The file system that needs cross-origin isolation; ours is the pool of access handles.
  'sqlite3-opfs-async-proxy.js',
];

/** @param {string} script a minified module */
export async function shrink(script) {
  const needed = script.includes(SQLITE_PART) ? UNUSED_PARTS.reduce(withoutPart, script) : script;
  return (await minify(needed, { module: true, ecma: 2022 })).code;
}

function withoutPart(script, mark) {
  const [before, ...parts] = script.split(SQLITE_PART);
  const found = parts.filter((part) => part.includes(mark));
  const end =
    found.length === 1 ? parseExpressionAt(found[0], 0, { ecmaVersion: 'latest', sourceType: 'module' }).end : 0;
  if (!found[0]?.slice(0, end).includes(mark))
    throw new Error(`SQLite's script has changed: no single part holds ${mark}`);
  return [before, ...parts.map((part) => (part === found[0] ? `()=>{}${part.slice(end)}` : part))].join(SQLITE_PART);
}
