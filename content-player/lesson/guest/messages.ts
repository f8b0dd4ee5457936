/**
 * All that passes between the player and a guest: a lesson that brings plugins of its own, and so plays in a frame on the
 * second origin. What isn't named here it can't ask for, and what it says is checked by `guest-lesson.ts`.
 */
import type { StateWord } from '../../core/events';

const SWITCHES = ['next', 'previous', 'stagereload', 'contentclose'] as const;

/** The player's events that a guest may raise around it, and the ones that it hears from there. */
export const GUEST_RAISES = [
  ...(['Next', 'Previous', 'Submit', 'Menu', 'Reload', 'GoodJob', 'TryAgain'] as const).map(
    (name) => `overlay${name}` as const,
  ),
  ...SWITCHES.flatMap((name) => [`renderer:${name}:show`, `renderer:${name}:hide`] as const),
  ...(['start', 'end', 'reset', 'replay'] as const).map((step) => `renderer:content:${step}` as const),
  // It can't hide the player's menu: that is the way out.
  'renderer:overlay:show',
  'renderer:overlay:mute',
  'renderer:overlay:unmute',
  'sceneEnter',
  'renderer:lesson:progress',
] as const;

export const GUEST_HEARS = [
  'actionNavigateNext',
  'actionNavigatePrevious',
  'actionNavigateSkip',
  'actionDefaultSubmit',
  'actionReload',
  'nextClick',
  'previousClick',
  'submitClick',
  'skipClick',
  'retryClick',
] as const;

export type GuestEvent = (typeof GUEST_RAISES)[number];
export type HeardEvent = (typeof GUEST_HEARS)[number];

/** Where a guest stands. The player answers the app's questions from it, without asking the frame. */
export interface GuestPlace {
  /** Empty when no stage shows. */
  stageId: string;
  canGoBack: boolean;
  /** The percentage of the lesson that lies behind the learner. */
  progress: number;
  /** The teacher's note on the stage. */
  note: string;
}

/** Where a lesson goes on that had to give way to another. */
export interface Bookmark {
  stageId: string;
  /** What the lesson remembers, such as the answers on its stages, as JSON text. */
  memory: string;
}

export type FromGuest =
  | { type: 'event'; name: GuestEvent; word?: StateWord; place: GuestPlace }
  /** One event as JSON text. */
  | { type: 'telemetry'; event: string }
  /** Whether a popup is open in it that the back button closes. */
  | { type: 'back'; isTaken: boolean }
  /** Comes whenever the learner looks away; empty before the first stage and after the last. */
  | { type: 'bookmark'; bookmark?: Bookmark }
  | { type: 'askToLeave' }
  | { type: 'leave' }
  /** An element has no class, since its plugin is missing or broken; or the lesson can't start. */
  | { type: 'failed'; reason: string };

export type ToGuest =
  /** Comes once the page has loaded, with the port for all further messages. `launch` is what `initializePreview` takes. */
  | { type: 'start'; launch: object; bookmark?: Bookmark }
  | { type: 'event'; name: HeardEvent; target?: string }
  /** The back button, for the popup that it has open. */
  | { type: 'back' }
  | { type: 'mute'; isMuted: boolean }
  | { type: 'keyboard'; height: number };
