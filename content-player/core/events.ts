import type { ContentMetadata } from './config';

/** How a control of the overlay is to look. */
export type StateWord = 'on' | 'off' | 'enable' | 'disable';

export interface LoadPhase {
  name: string;
  startProgress: number;
  /** The share of the bar that the phase spreads over its files. */
  endProgress: number;
}

export interface AlertData {
  title?: string;
  text?: string;
  type?: string;
  data?: string | { text?: string; data?: string };
}

export interface ErrorDetails {
  type?: string;
  action?: string;
  severity?: string;
  /** Id of the lesson element that failed. */
  asset?: string;
  objectType?: string;
  objectId?: string;
  plugin?: { id?: string; ver?: string };
}

export interface ToastData {
  message: string;
  type: string;
  custom?: { timeOut?: number };
  errorInfo?: { errorStack: unknown; data: ErrorDetails };
}

export interface RegisteredLauncher {
  manifest: { id: string };
  _constants?: { mimeType?: readonly string[]; events: { launchEvent: `renderer:launch:${string}` } };
}

/** The stage of a lesson, or the page of a book, that has come up. */
export interface Scene {
  _id?: string;
  params?: { instructions?: string };
  currentPage?: number;
}

interface Carries<Target = undefined, Data = undefined> {
  target: Target;
  data: Data;
}

type Bare = Record<
  | `renderer:launch:${string}`
  | `renderer:${'alert:hide' | 'device:back' | 'launcher:clean' | 'pelma:click' | 'telemetry:end'}`
  | `renderer:content:${'start' | 'end' | 'replay' | 'reset'}`
  | 'renderer:lesson:progress'
  | 'renderer:collection:show'
  | 'renderer:player:init'
  | `renderer:overlay:${'mute' | 'unmute'}`
  | `renderer:${'contentclose' | 'endpage' | 'next' | 'overlay' | 'player' | 'previous' | 'splash' | 'stagereload'}:${'show' | 'hide'}`
  | `${'next' | 'previous' | 'retry' | 'skip' | 'submit'}Click`
  | `action${'ContentClose' | 'DefaultSubmit' | 'Reload'}`
  | `event:${'getcurrentuser' | 'getuserlist' | 'getAllUserProfile' | 'openuserswitcher' | 'closeuserswitcher'}`
  | 'render:overlay:applyStyles'
  | 'telemetryPlugin:intialize',
  Carries
>;

type Switches = Record<`event:${'showuser' | 'showUser' | 'enableUserSwitcher'}`, Carries<boolean>>;

type OverlayStates = Record<
  `overlay${'Next' | 'Previous' | 'Submit' | 'Menu' | 'Reload' | 'GoodJob' | 'TryAgain'}`,
  Carries<StateWord | undefined>
>;

/** Every event of the player's bus, with its target and its data. */
export interface PlayerEvents extends Bare, Switches, OverlayStates {
  'renderer:alert:show': Carries<undefined, AlertData>;
  'renderer:toast:show': Carries<undefined, ToastData>;
  'renderer:content:close': Carries<undefined, { interactId?: string; callback?: () => void } | undefined>;
  'renderer:add:template': Carries<{ templatePath: string }>;
  'renderer:content:progress': Carries<{ name: LoadPhase; files: readonly unknown[] } | { file: string }>;
  'renderer:launcher:register': Carries<RegisteredLauncher>;
  'renderer:launcher:load': Carries<undefined, ContentMetadata>;
  /** The target is called when the launchers and the player's controls are there. */
  'renderer:launcher:loadRendererPlugins': Carries<(() => void) | undefined>;
  'renderer:navigation:load': Carries<{ tempName: string }>;
  'renderer:repo:create': Carries<undefined, string[] | { path: string; position: number } | undefined>;
  'plugin:load:success': Carries<{ id: string }>;
  'plugin:error': Carries<
    undefined,
    { err: unknown; action: string; plugin: string; version?: string; objectid?: string }
  >;
  'event:openUserSwitchingModal': Carries<{ logPEEvent?: boolean } | undefined>;
  /** A finished event, as a record or as JSON text. */
  telemetryEvent: Carries<string | object>;
  sceneEnter: Carries<Scene | undefined>;
  /** The target is "next", or the lesson's action that asked. */
  actionNavigateNext: Carries<string | object>;
  actionNavigatePrevious: Carries<string>;
  actionNavigateSkip: Carries<string>;
  actionReplay: Carries<unknown, unknown>;
}

export const DrovanRendererEvents = { 'renderer:device:back': 'renderer:device:back' } as const;
