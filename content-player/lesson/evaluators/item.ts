import type { Flag, Numeric } from '../document/types';

export interface OptionValue {
  [field: string]: unknown;
  type?: string;
  asset?: string;
  text?: string;
  image?: string;
  audio?: string;
  count?: Numeric;
  /** What reports call the option. */
  resvalue?: Numeric;
  resindex?: number;
  /** The `resvalue` of the left option that this right one was placed on. */
  mapped?: unknown;
}

export interface ItemOption {
  [field: string]: unknown;
  value?: OptionValue;
  /** Of a choice, whether it is right; of a right option, the left position that it belongs to. */
  answer?: Flag;
  /** Of a choice, whether it is chosen; of a right option, the left position that it was placed on. */
  selected?: Flag;
  score?: Numeric;
  index?: Numeric;
}

export interface ItemResponse {
  values?: Record<string, unknown>;
  mmc?: unknown[];
}

/** One question. */
export interface Item {
  [field: string]: unknown;
  identifier?: string;
  qid?: string;
  type?: string;
  template?: string;
  title?: string;
  name?: string;
  description?: string;
  qlevel?: string;
  max_score?: Numeric;
  /** What the learner has typed, by field. */
  model?: Record<string, unknown>;
  answer?: Record<string, { value?: unknown; score?: Numeric } | undefined>;
  options?: ItemOption[];
  lhs_options?: ItemOption[];
  rhs_options?: ItemOption[];
  /** Whether a left option takes several right ones. When nobody says, the answers tell. */
  multiple?: Flag;
  partial_scoring?: Flag;
  feedback?: unknown;
  concepts?: { identifier?: string }[] | string;
  responses?: ItemResponse[] | string;
  qindex?: number;
  score?: number;
}

export interface EvaluationResult {
  pass: boolean;
  score: number;
  /** A record of one field for each answer given. */
  res: Record<string, unknown>[];
  feedback?: unknown;
  /** Nothing was right or wrong, so there is no verdict to show. */
  isSurvey?: boolean;
}

export interface Evaluator {
  /** Gives nothing for an item that cannot be judged. */
  evaluate(item?: Item): EvaluationResult | undefined;
  /** Takes the learner's answers out of the item. */
  reset(item?: Item): void;
}
