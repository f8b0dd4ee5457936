import { listOf, textOf } from '../document/attributes';
import type { DocumentRecord, Many, StageRecord } from '../document/types';
import type { ThemePlugin } from './theme';

/** The questions that a stage's plugins have asked so far. Only they know which one the learner sees. */
export interface AskedQuestions {
  /** Whether each has its answer, in the order in which they were first asked. */
  answers: [id: string, isAnswered: boolean][];
  /** The one that was asked or answered last. */
  latest: string;
}

export function noteQuestion(asked: AskedQuestions | undefined, id: string, isAnswered: boolean): AskedQuestions {
  const answers = new Map(asked?.answers).set(id, isAnswered);
  return { answers: [...answers], latest: id };
}

/** How much of a stage's questions lies behind the learner, from 0 to 1. */
export function shareOfQuestions({ answers, latest }: AskedQuestions, stage: StageRecord): number {
  const sets = listOf(stage['org.drovan.questionset'] as Many<DocumentRecord>);
  const inSets = sets.flatMap((set) => listOf(set['org.drovan.question'] as Many<unknown>)).length;
  if (!inSets) return answers.filter(([, isAnswered]) => isAnswered).length / answers.length;
  // A set shows one question at a time, and lets the learner skip some.
  const place = answers.findIndex(([id]) => id === latest);
  return (place + Number(answers[place][1])) / Math.max(inSets, answers.length);
}

/** The percentage of a lesson that lies behind the learner. A stage on which a plugin has failed never does. */
export function progressOf({ _data, memories, _currentStage, isFinished, newestStage }: ThemePlugin): number {
  const broken = Object.values(memories).flatMap((memory) => (memory?.isBroken ? textOf(memory.stageId) : []));
  const ids = listOf(_data.stage).map(({ id }) => textOf(id));
  const place = isFinished ? ids.length : ids.indexOf(_currentStage ?? '');
  const shares = ids.map((id, index) => {
    if (broken.includes(id) || index > place) return 0;
    return index === place ? (newestStage?.shareBehind ?? 1) : 1;
  });
  return (shares.reduce((sum, share) => sum + share, 0) / (ids.length || 1)) * 100;
}
