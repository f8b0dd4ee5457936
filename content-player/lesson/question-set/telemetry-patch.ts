/*
 * Replaces the `logAssessEnd` of the page's `QSTelemetryLogger` with one that also tells what was
 * asked and answered. `telemetryPatch` puts it in place, provided that a listed unit is loaded.
 * From then on, each call finds the handler for the unit's id, lets it fill an empty tuple, and
 * merges that tuple with the score and title into what `TelemetryService.assessEnd` gets. Anything
 * that throws on this way is logged, and the logger's own method takes the call instead.
 */
import { logErrorEvent } from '../../player/errors';
import { pluginManager } from '../../player/plugins/plugin-manager';
import { TelemetryService } from '../../telemetry/telemetry-service';
import {
  type AnsweredUnit,
  ftbPatchHandler,
  mcqPatchHandler,
  mtfPatchHandler,
  reorderPatchHandler,
  sequencePatchHandler,
  type Tuple,
} from './tuples';

interface Result {
  eval: boolean;
  score: number;
  pass?: number | boolean;
}

/** The question set's own `QSTelemetryLogger`. */
interface Logger {
  _plugin: AnsweredUnit;
  _assessStart: Parameters<typeof TelemetryService.assessEnd>[0];
  _qData: { questionnaire?: { items: Record<string, { title: string; description: string; max_score: number }[]> } };
  _qConfig: { metadata: { title: string; description?: string } };
  _question: { index: number };
  logAssessEnd(result: Result): void;
}

export const qsPlugins = [
  { id: 'org.drovan.questionunit.ftb', versions: ['1.0'], patchHandler: ftbPatchHandler, type: 'ftb' },
  { id: 'org.drovan.questionunit.reorder', versions: ['1.0'], patchHandler: reorderPatchHandler, type: 'reorder' },
  { id: 'org.drovan.questionunit.sequence', versions: ['1.0'], patchHandler: sequencePatchHandler, type: 'sequence' },
  { id: 'org.drovan.questionunit.mcq', versions: ['1.0', '1.1'], patchHandler: mcqPatchHandler, type: 'mcq' },
  { id: 'org.drovan.questionunit.mtf', versions: ['1.0', '1.1'], patchHandler: mtfPatchHandler, type: 'mtf' },
];

/** Patched twice, a logger would fall back on the patch itself, for ever. */
const patched = new WeakSet<Logger>();

/** Has the player word the answers of the listed units. Answers false when none of them is loaded. */
export function telemetryPatch(): boolean {
  const logger: Logger | undefined = Reflect.get(window, 'QSTelemetryLogger');
  // Versions are compared as strings. A plugin that is not loaded gives "undefined", which no list
  // holds.
  const isNeeded = qsPlugins.some(({ id, versions }) => versions.includes(String(pluginManager.plugins[id]?.m?.ver)));
  if (!logger || !isNeeded) return false;
  if (patched.has(logger)) return true;
  patched.add(logger);
  const { logAssessEnd: own } = logger;
  // A plain function, not an arrow: `this` has to be the logger, for its current plugin and
  // question.
  logger.logAssessEnd = function (result) {
    try {
      TelemetryService.assessEnd(this._assessStart, assessmentOf(this, result));
    } catch (error) {
      logErrorEvent(error, { severity: 'error', type: 'plugin', action: 'play' });
      own.call(this, result);
    }
  };
  return true;
}

function assessmentOf(logger: Logger, result: Result) {
  const { id } = logger._plugin._manifest;
  const entry = qsPlugins.find((each) => each.id === id);
  if (!entry) throw new Error(`The answers of ${id} are not known.`);
  const tuple: Tuple = { params: [], resvalues: [] };
  // What a result holds is the unit's own affair: one that lacks something throws.
  Reflect.apply(entry.patchHandler, logger, [result, tuple]);
  return { ...generateTelemetryData.call(logger, result, tuple), type: entry.type };
}

export function generateTelemetryData(this: Logger, result: Result, { params, resvalues }: Tuple) {
  // The first item of the last list: `{ a: [p, q], b: [r] }` gives r. Without a questionnaire
  // there is no item, and the title comes from the configuration.
  const [item] = Object.values(this._qData.questionnaire?.items ?? {}).at(-1) ?? [];
  const { title, description = '' } = item ?? this._qConfig.metadata;
  // Without an item the unit's own score counts, rounded to two decimals: 0.666 becomes 0.67.
  const score = item ? (result.pass === 0 ? 0 : item.max_score) : Number(Number(result.score.toString()).toFixed(2));
  return {
    eventVer: '3.1',
    pass: result.eval,
    score,
    res: resvalues,
    qindex: this._question.index,
    qtitle: title,
    params,
    qdesc: description,
    mc: [],
    mmc: [],
  };
}
