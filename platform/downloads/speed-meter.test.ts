/*
 * Checks how a meter sorts amounts into speed classes, and that taking the log empties it.
 */
import { expect, test } from 'vitest';
import { SpeedMeter } from './speed-meter';

test('kilobytes are counted by the speed at which they came, until the log is taken', () => {
  const meter = new SpeedMeter();
  meter.add(32 * 1024, 1000);
  meter.add(33 * 1024, 1000);
  // 50 kB in half a second are 100 kB/s, hence class 128.
  meter.add(50 * 1024, 500);
  meter.add(9000 * 1024, 1000);
  meter.add(0, 1000);
  expect(meter.take()).toEqual({
    totalKBdownloaded: 9115,
    distributionInKBPS: { 32: 32, 64: 33, 128: 50, 4096: 9000 },
  });
  expect(meter.take()).toEqual({ totalKBdownloaded: 0, distributionInKBPS: {} });
});
