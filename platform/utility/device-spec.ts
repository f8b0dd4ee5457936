import { deviceUuid } from '../device';
import type { DeviceSpec } from './types';

/** What only some browsers tell. */
interface Hints extends Navigator {
  deviceMemory?: number;
  userAgentData?: {
    platform: string;
    getHighEntropyValues(names: string[]): Promise<{ platformVersion?: string; model?: string; architecture?: string }>;
  };
}

const UNKNOWN = -1;
const GB = 1e9;
/** Pixels of a page on an inch of a phone's screen. */
const DENSITY = 160;

/** Memory in MB, disks in GB, the screen's diagonal in inches. */
export async function readDeviceSpec(): Promise<DeviceSpec> {
  const { deviceMemory, userAgentData, hardwareConcurrency, platform } = navigator as Hints;
  const hints = await userAgentData?.getHighEntropyValues(['platformVersion', 'model', 'architecture']);
  const { quota = 0 } = await navigator.storage.estimate();
  return {
    os: [userAgentData?.platform || platform, hints?.platformVersion].filter(Boolean).join(' '),
    make: hints?.model || 'Browser',
    id: deviceUuid(),
    cpu: [hints?.architecture, `${hardwareConcurrency} cores`].filter(Boolean).join(', '),
    mem: deviceMemory ? deviceMemory * 1024 : UNKNOWN,
    idisk: Math.round(quota / GB),
    edisk: UNKNOWN,
    scrn: Math.round((Math.hypot(screen.width, screen.height) / DENSITY) * 10) / 10,
    sims: UNKNOWN,
    cap: [],
  };
}
