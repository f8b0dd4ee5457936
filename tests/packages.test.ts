/*
 * Compares the Node versions that the project names with those that its locked packages accept.
 */
import { readFileSync } from 'node:fs';
import { subset } from 'semver';
import { expect, test } from 'vitest';

interface Package {
  engines?: { node?: string };
}

/** Only the app uses them: Node never runs their code. */
const FOR_THE_BROWSER = ['node_modules/pdfjs-dist'];

test('every package runs on each version of Node that we name', () => {
  const lock = JSON.parse(readFileSync('package-lock.json', 'utf8'));
  const packages: [string, Package][] = Object.entries(lock.packages);
  // In a lock file the entry with the empty path is the project itself.
  const ours = lock.packages[''].engines.node;
  const refusing = packages.filter(([, { engines }]) => engines?.node && !subset(ours, engines.node));
  // An exact match, so an exception that is no longer needed fails too.
  expect(refusing.map(([path]) => path)).toEqual(FOR_THE_BROWSER);
});
