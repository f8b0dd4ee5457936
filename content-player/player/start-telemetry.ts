/*
 * Builds the correlation list and the fields for the telemetry service from the global config and
 * the current game, then starts the service. Errors are flushed only after init has succeeded and
 * the event dispatcher is set. A failure at any of these steps is logged, ends the play and gives
 * false.
 */
import type { PlayerCorrelation } from '@platform/player/types';
import { EventBus } from '../core/event-bus';
import { GlobalContext } from '../core/global-context';
import { randomId } from '../core/ids';
import { globalConfig } from '../core/state';
import { TelemetryService } from '../telemetry/telemetry-service';
import { flushErrors, logErrorEvent } from './errors';
import { exitWithMessage } from './exit';

/** Makes telemetry active for this page. Where it can't, the play ends and the answer is false. */
export async function startTelemetry(): Promise<boolean> {
  try {
    const { cdata = [], enableTelemetryValidation, ...otherData } = globalConfig.value.otherData;
    const { id, ver, contentExtras } = GlobalContext.game;
    // The extras come as JSON text or as an object, and empty text counts as no extras. Text that
    // can't be parsed throws, which ends the play through the catch below.
    const extras = typeof contentExtras === 'string' ? JSON.parse(contentExtras || '{}') : (contentExtras ?? {});
    const correlation: PlayerCorrelation[] = [
      ...(Object.keys(extras).length ? [extras] : []),
      ...cdata,
      { id: randomId(), type: 'ContentSession' },
    ];
    const fields = { ...otherData, enableValidation: enableTelemetryValidation };
    await TelemetryService.init({ id, ver }, GlobalContext.user, correlation, fields);
    TelemetryService.eventDispatcher = (name, payload) => EventBus.dispatch(name, payload);
    flushErrors();
    return true;
  } catch (error) {
    logErrorEvent(error, { type: 'system', action: 'play', severity: 'fatal' });
    exitWithMessage('TelemetryService init failed.');
    return false;
  }
}
