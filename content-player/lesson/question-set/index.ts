import * as addresses from './addresses';
import * as fontSizes from './font-sizes';
import * as telemetry from './telemetry-patch';
import * as tuples from './tuples';

/** Adapts the plugins of question sets to this player. They call it themselves; the player never does. */
export const qspatch = { ...addresses, ...fontSizes, ...telemetry, ...tuples };
