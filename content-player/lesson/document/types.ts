/**
 * The records of a lesson document, as its author wrote them. XML gives texts and JSON typed values, so attributes are
 * read through `attributes.ts`. Plugins from outside see these very records: nothing in them is renamed or retyped.
 */

/** One child, or several: read it with `listOf`. */
export type Many<T> = T | T[];
/** Read it with `numberOf`. */
export type Numeric = number | string;
/** Read it with `flagOf`. */
export type Flag = boolean | number | string;

export interface DocumentRecord {
  [field: string]: unknown;
  __text?: string;
  $t?: string;
  /** Markup or JSON text; in the JSON form also the data itself. */
  __cdata?: unknown;
}

/** A box in percent of the parent's. */
export interface BoxRecord extends DocumentRecord {
  x?: Numeric;
  y?: Numeric;
  w?: Numeric;
  h?: Numeric;
  stretch?: Flag;
}

/** What every element may declare. Each type of element extends it with its own attributes. */
export interface ElementRecord extends BoxRecord {
  id?: string;
  asset?: string;
  pluginType?: string;
  font?: string;
  visible?: Flag;
  'ev-if'?: string;
  'z-index'?: Numeric;
  stroke?: string;
  'stroke-width'?: Numeric;
  'stroke-opacity'?: Numeric;
  shadow?: string;
  shadowColor?: string;
  offsetX?: Numeric;
  offsetY?: Numeric;
  blur?: Numeric;
  rotate?: Numeric;
  enableDrag?: Flag;
  snapTo?: string;
  snapX?: Numeric;
  snapY?: Numeric;
  event?: Many<EventRecord>;
  events?: Many<{ event?: Many<EventRecord> }>;
  appEvents?: Many<{ list?: string }>;
}

export interface EventRecord extends DocumentRecord {
  type?: string;
  'ev-if'?: string;
  disableTelemetry?: Flag;
  action?: Many<ActionRecord>;
}

export interface ActionRecord extends DocumentRecord {
  id?: string;
  /** "command" or "animation". */
  type?: string;
  command?: string;
  asset?: string;
  asset_model?: string;
  param?: string;
  value?: unknown;
  'ev-if'?: string;
  /** Id of the action that this one starts with. */
  with?: string;
  /** Id of the action whose completion this one waits for. */
  after?: string;
  delay?: Numeric;
  disableTelemetry?: Flag;
  success?: string;
  failure?: string;
  transitionType?: string;
  effect?: string;
  direction?: string;
  ease?: string;
  duration?: Numeric;
  reset?: Flag;
  tween?: TweenRecord;
}

export interface TweenRecord extends DocumentRecord {
  id?: string;
  loop?: Flag;
  widthChangeEvent?: Flag;
  to?: Many<DocumentRecord & { duration?: Numeric; ease?: string }>;
}

export interface ParamRecord extends DocumentRecord {
  name: string;
  value?: unknown;
  model?: string;
}

export interface ControllerRecord extends DocumentRecord {
  type?: string;
  id?: string;
  name?: string;
  'ev-if'?: string;
}

export interface MediaRecord extends DocumentRecord {
  id: string;
  src?: string;
  type?: string;
  preload?: Flag;
  frames?: { width?: Numeric; height?: Numeric };
  /** By name; JSON text in the XML form. */
  animations?: Record<string, unknown>;
  images?: unknown[];
  data?: { audioSprite?: Many<{ id: string; startTime?: Numeric; duration?: Numeric }> };
}

export interface TemplateRecord extends DocumentRecord {
  id: string;
}

export interface StageRecord extends ElementRecord {
  id: string;
  extends?: string;
  iterate?: string;
  var?: string;
  preload?: Flag;
  param?: Many<ParamRecord>;
  controller?: Many<ControllerRecord>;
  manifest?: Many<{ media?: Many<{ assetId?: string }> }>;
}

export interface ThemeRecord extends ElementRecord {
  startStage?: string;
  saveState?: Flag;
  canvasId?: string;
  stage?: Many<StageRecord>;
  manifest?: { media?: Many<MediaRecord> };
  controller?: Many<ControllerRecord>;
  template?: Many<TemplateRecord>;
}
