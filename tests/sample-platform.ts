/*
 * Runs one sample platform for the tests, on a free port, until the returned function closes it.
 */
import type { TestProject } from 'vitest/node';
import { startSamplePlatform } from '../sample-platform/server';

export default async function setup(project: TestProject) {
  const platform = await startSamplePlatform({ port: 0, testControls: true });
  project.provide('platformUrl', platform.url);
  return () => platform.close();
}
