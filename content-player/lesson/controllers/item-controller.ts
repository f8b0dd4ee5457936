/*
 * Runs the questions of one play. Data comes inline or from a file, the items are drawn from their
 * sets, and the result is held as the controller's model. Moving on clears an item's earlier
 * answers and opens an assessment; evaluating judges the item, stores its score and closes that
 * assessment with a report. Feedback later adds up the stored scores. Failures on the way are
 * logged and shown to the learner where the question itself is affected, and do not reach the
 * caller.
 */
import { isRecord } from '../../core/config';
import { EventBus } from '../../core/event-bus';
import { GlobalContext } from '../../core/global-context';
import { logErrorEvent } from '../../player/errors';
import { compareObject } from '../../player/page-functions';
import { showToaster } from '../../player/toast';
import { TelemetryService } from '../../telemetry/telemetry-service';
import { dataOf, listOf, numberOf, textOf } from '../document/attributes';
import type { ControllerRecord } from '../document/types';
import { evaluatorFor, judge, maxScoreOf, typeOfItem } from '../evaluators/evaluators';
import type { EvaluationResult, Item, ItemResponse } from '../evaluators/item';
import { asSpelled } from '../evaluators/spelling';
import { reportFault } from '../faults';
import { currentStage } from '../running';
import { Controller, type Entry, type FeedbackMessage } from './controller';
import { readControllerFile } from './controller-files';
import { ControllerManager } from './controller-manager';
import { selectItems, type ItemData } from './item-selection';

type Assessment = ReturnType<typeof TelemetryService.assess>;

declare module '../../core/events' {
  interface PlayerEvents {
    'renderer:assesment:eval': { target: Assessment | undefined; data: undefined };
  }
}

/**
 * Separates the settings from the questions: the settings are kept without `items`, and just the
 * drawn items become the model. Data that is no record is passed on without items, which the
 * controller marks as an error.
 */
function select(data: unknown, controller: Controller): void {
  if (!isRecord(data)) return controller.onLoad(data);
  // A shallow copy, so that the delete leaves `items` in place for the selection.
  const settings = { ...data };
  delete settings['items'];
  controller.onLoad(settings, selectItems(data));
}

export const ItemDataGenerator = {
  loadData(baseDir: string, type: string, id: string, controller: Controller): void {
    // Each read hands over a copy, which the selection needs because it writes into the items.
    readControllerFile(baseDir, `${type}/${id}.json`, (data) => select(data, controller));
  },
};

/** The same answers, in the one way in which texts are compared. */
const spelled = (answers: Record<string, unknown>) =>
  Object.fromEntries(
    Object.entries(answers).map(([name, value]) => [name, typeof value === 'string' ? asSpelled(value) : value]),
  );

/** What a question without an id has for one. */
const NO_ID = 'na';

/** The questions of one play: moves through them, judges the answers and reports them. */
export class ItemController extends Controller {
  /**
   * `declare` narrows the inherited types and creates no fields that could overwrite loaded data.
   */
  declare _data?: ItemData;
  declare _model?: Item[];
  /** Opened on moving to an item, closed by its evaluation. */
  assessStartEvent?: Assessment;

  override initController({ id, __cdata }: ControllerRecord, baseDir: string): void {
    if (__cdata) select(dataOf(__cdata), this);
    else ItemDataGenerator.loadData(baseDir, 'items', String(id), this);
  }

  override onLoad(data: unknown, items?: unknown): void {
    // An empty list is accepted and gives a controller without entries; a missing one is an error.
    if (isRecord(data) && Array.isArray(items)) this.hold(data, items);
    else this._error = true;
  }

  override getModel(): Item | undefined {
    return super.getModel();
  }

  /** Moves to the next item, without its earlier answers, and gives its `model`. */
  override next(): Entry | undefined {
    try {
      const moves = this.hasNext();
      // Moves before the item is checked, so a faulty question is left behind: the following call
      // goes on from it.
      if (moves) this._index++;
      const item = this.getModel();
      this.resetItem(item);
      if (!moves || !item) return undefined;
      // A result other than undefined tells the caller that there was a next item, so an item
      // without a model gets an empty one.
      item.model ??= {};
      item.qid = textOf(item.qid).trim() || NO_ID;
      this.openAssessment(item);
      return item.model;
    } catch (error) {
      logErrorEvent(error, { type: 'content', severity: 'fatal', action: 'transitionTo' });
      showToaster('error', 'Invalid questions');
      console.warn('The next question cannot be shown', error);
      return undefined;
    }
  }

  resetItem(item?: Item): void {
    if (!item) return;
    // Caught by next(), which then tells the learner and gives nothing.
    if (!typeOfItem(item)) throw new Error('The question has no type.');
    evaluatorFor(item)?.reset(item);
  }

  /** Judges the current item and reports it. Gives nothing when it cannot be judged. */
  override evalItem(): EvaluationResult | undefined {
    const item = this.getModel();
    let result: EvaluationResult | undefined;
    try {
      result = item && judge(item);
      if (!item || !result) throw new Error(`A question of type "${item?.type}" gave no result.`);
      // Stored on the item, where both the report and the feedback read it.
      item.score = numberOf(result.score, 0);
      this.closeAssessment(item, result);
    } catch (error) {
      // When judging worked and just the report failed, the result is still returned and the score
      // stays.
      reportFailedEvaluation(error, item);
    }
    console.info('Item Eval result:', result);
    return result;
  }

  /** The misconceptions that the item's author ties to exactly this answer. */
  getMMC(item: Item, result: EvaluationResult): unknown[] | undefined {
    try {
      // The result lists one object per answer; merged into one, they can be compared with an
      // author's `values` as a whole.
      const given = spelled(Object.assign({}, ...listOf(result.res)));
      const responses = listOf(dataOf(item.responses || undefined) as ItemResponse[] | undefined);
      // Keeps the parsed list on the item, so that JSON text is parsed once.
      if (item.responses) item.responses = responses;
      // The last matching response wins. No match gives an empty list, while undefined stands for
      // a failure.
      return responses.findLast(({ values }) => values && compareObject(spelled(values), given))?.mmc ?? [];
    } catch (error) {
      reportFailedEvaluation(error, item);
      return undefined;
    }
  }

  /** The message of the last range that holds the learner's percentage. */
  override feedback(): FeedbackMessage | undefined {
    // Items that have not been judged count as 0.
    const score = listOf(this._model).reduce((sum, item) => sum + numberOf(item.score, 0), 0);
    // Multiplied first: 29 / 100 * 100 is a little less than 29.
    const percent = Math.trunc((score * 100) / numberOf(this._data?.max_score, NaN));
    // A missing minimum is 0, and a missing or zero maximum is 100. With 1 of 2 points the
    // percentage is 50, so of the ranges 29 to 50 and 50 to 0 the later one is taken. Without a
    // max_score the percentage is NaN, which lies in no range.
    return listOf(this._data?.feedback).findLast(
      ({ range }) => numberOf(range?.min, 0) <= percent && percent <= (numberOf(range?.max) || 100),
    )?.message;
  }

  /** A question without an id goes by its place: reports would take all such questions for one. */
  private idOf({ identifier, qid, qindex }: Item): string {
    // Takes the identifier before the qid, and skips blanks and the "na" that next() fills in. The
    // third question of a controller named "Plants" becomes "Plants.3".
    const named = [identifier, qid].map((id) => textOf(id).trim()).find((id) => id && id !== NO_ID);
    return named ?? `${this._name || this._id}.${qindex}`;
  }

  private openAssessment(item: Item): void {
    // An answer must never be reported under the question before.
    this.assessStartEvent = undefined;
    // A failure here is logged and recorded but not passed on, so the question is still shown.
    try {
      const data = { maxscore: maxScoreOf(item) };
      this.assessStartEvent = TelemetryService.assess(this.idOf(item), this._data?.subject, item.qlevel, data);
      this.assessStartEvent.start();
    } catch (error) {
      logErrorEvent(error, { ...aboutQuestion(item), severity: 'fatal', action: 'transitionTo' });
      ControllerManager.addError(`ItemController.next() - OE_ASSESS_START error: ${error}`);
    }
  }

  private closeAssessment(item: Item, result: EvaluationResult): void {
    // Empty text becomes undefined first, since JSON.parse would throw on it and the report would
    // be lost.
    const concepts = listOf(dataOf(item.concepts || undefined) as { identifier?: string }[] | undefined);
    const response = {
      pass: result.pass,
      score: item.score,
      res: result.res,
      mmc: this.getMMC(item, result),
      qindex: item.qindex,
      mc: concepts.map((concept) => concept.identifier).filter(Boolean),
      qtitle: item.title || item.name,
      qdesc: item.description || '',
    };
    // Listeners hear of the evaluation before the assessment is ended. The target is undefined
    // when no assessment could be opened.
    EventBus.dispatch('renderer:assesment:eval', this.assessStartEvent);
    TelemetryService.assessEnd(this.assessStartEvent, response);
  }
}

const aboutQuestion = (item?: Item) => ({ type: 'content', objectId: item?.identifier, objectType: 'question' });

function reportFailedEvaluation(error: unknown, item?: Item): void {
  logErrorEvent(error, { ...aboutQuestion(item), severity: 'error', action: 'eval' });
  const message = 'Evaluation Fails';
  // A type with a registered evaluator has its failure reported against the current stage; for
  // others the learner sees a toast.
  if (item && typeOfItem(item) in GlobalContext.registerEval) reportFault(currentStage(), message);
  else showToaster('error', message);
  ControllerManager.addError(`ItemController.evalItem() - OE_ASSESS_END error: ${error}`);
}
