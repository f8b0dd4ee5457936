import { steadyNow } from '../core/steady-clock';
import { nativeBridge } from '../host/page';
import type { AssessResult, Fields } from './types';

export const DEFAULT_CHANNEL = 'in.drovan';
export const ALREADY_ENDED = 'Telemetry service end is already logged Please log start telemetry again';
export const NO_QUESTION = 'qid is required to create assess event.';

/** The types that version 1 knows. */
export const LEGACY_TYPES = {
  OE_INTERACT: ['TOUCH', 'DRAG', 'DROP', 'SPEAK', 'LISTEN', 'END', 'CHOOSE', 'OTHER'],
  OE_INTERRUPT: ['BACKGROUND', 'IDLE', 'RESUME', 'SLEEP', 'CALL', 'SWITCH', 'LOCK', 'OTHER'],
};

const oneOf = (values: string[]) => ({ eks: { type: { required: true, values } } });

export const TelemetryServiceUtil = {
  _config: {
    isActive: true,
    events: { OE_INTERACT: oneOf(LEGACY_TYPES.OE_INTERACT), OE_INTERRUPT: oneOf(LEGACY_TYPES.OE_INTERRUPT) },
  },
  async getConfig() {
    return this._config;
  },
};

/** Version 1 writes its times as the clock in UTC+05:30 shows them. */
export const legacyTime = (time: number): string => `${new Date(time + 330 * 60_000).toISOString().slice(0, 19)}+05:30`;

/** Time for the app to store the last events before it is closed. */
const EXIT_DELAY = 5000;

/** Closes the whole app, not only the player. */
export const exitWholeApp = (): void => void setTimeout(() => nativeBridge()?.exitApp?.(), EXIT_DELAY);

export const secondsSince = (time: number): number => Math.round((steadyNow() - time) / 1000);

export const shortDescription = (text?: string): string => (text ?? '').slice(0, 140);

/** Those of the named fields that are given. */
export const given = <T extends object>(data: T, ...names: (keyof T)[]): Fields =>
  Object.fromEntries(names.filter((name) => data[name] != null).map((name) => [name, data[name]]));

export const hasPassed = ({ pass }: AssessResult): 'Yes' | 'No' => (pass ? 'Yes' : 'No');
