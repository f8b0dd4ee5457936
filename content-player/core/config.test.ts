/*
 * Checks how a launch becomes the player's configuration. The first group calls the merge directly
 * with pairs of records; the second builds whole configurations and looks at the merged settings,
 * the flattened metadata and the fields picked for telemetry.
 */
import { describe, expect, it } from 'vitest';
import { AppConfig, buildConfig, mergeJSON, type Launch } from './config';

/**
 * The fixed answer "play" becomes the telemetry's `env` when a launch names none.
 */
const build = (launch: Launch) => buildConfig(launch, () => 'play');
const plugin = (id: string, ver = '1.0') => ({ id, ver, type: 'plugin' });

describe('mergeJSON', () => {
  // In a joined list an entry keeps the place where it first appeared but takes its last value, so
  // x 2.0 still stands before y. Where the two kinds differ, the override replaces the default
  // whole.
  it.each([
    ['records deeply', { a: { b: 1, c: 1 } }, { a: { c: 2 } }, { a: { b: 1, c: 2 } }],
    ['lists as a union', { a: [1, 2] }, { a: [3, 1] }, { a: [1, 2, 3] }],
    [
      'a plugin that both name once',
      { a: [plugin('x'), plugin('y')] },
      { a: [plugin('x', '2.0')] },
      { a: [plugin('x', '2.0'), plugin('y')] },
    ],
    ['a list over a record', { a: { b: 1 } }, { a: [1] }, { a: [1] }],
    ['null over a record', { a: { b: 1 } }, { a: null }, { a: null }],
  ])('merges %s, and leaves its inputs', (_, defaults, overrides, merged) => {
    const before = structuredClone([defaults, overrides]);
    expect(mergeJSON(defaults, overrides)).toEqual(merged);
    expect([defaults, overrides]).toEqual(before);
  });
});

describe('the configuration of a launch', () => {
  it('puts settings over the context, and both over the defaults', () => {
    const config = build({
      context: { mode: 'edit', channel: 'a' },
      config: { mode: 'play', overlay: { showUser: true } },
    });
    expect(config).toMatchObject({ mode: 'play', channel: 'a', overlay: { showUser: true, showOverlay: true } });
    // The defaults are one shared object, so a launch that wrote into them would change the next
    // one.
    expect(AppConfig.overlay.showUser).toBe(false);
  });

  // The record's own rollup goes before the context's `objectRollup`, which counts when the record
  // has none.
  it('flattens a record that comes as text, and takes its place in the book', () => {
    const record = { identifier: 'a', basePath: '/x', rollup: { l1: 'book' }, contentData: { name: 'Rain' } };
    const config = build({ metadata: JSON.stringify(record), context: { objectRollup: { l1: 'other' } } });
    expect(config.metadata).toMatchObject({ identifier: 'a', name: 'Rain', basepath: '/x' });
    expect(config.otherData.object).toEqual({ rollup: { l1: 'book' } });
  });

  // "app" gets ".contentplayer" appended; the second pid contains it already and stays as it is.
  it.each(['app', 'app.contentplayer'])('marks the producer %s as the player, once', (pid) => {
    const { otherData } = build({ context: { pdata: { id: 'q', pid, ver: '1' } } });
    expect(otherData.pdata).toEqual({ id: 'q', pid: 'app.contentplayer', ver: '1' });
  });

  it('gives telemetry its fields and no token', () => {
    const { otherData } = build({
      context: { sid: 's', authToken: 'secret', contextRollup: { l1: 'school' } },
      config: { dims: ['d'] },
    });
    expect(otherData).toMatchObject({
      sid: 's',
      env: 'play',
      rollup: { l1: 'school' },
      etags: { dims: ['d'], app: [] },
    });
    // Searching the whole text finds the token at any depth, under whatever name.
    expect(JSON.stringify(otherData)).not.toContain('secret');
  });
});
