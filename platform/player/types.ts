/**
 * What the app and the content player in its frame know of each other. Types only: both sides are bundles of their own.
 *
 * A play: the app puts `PlayerHost` on its window and makes the frame. When the frame posts `PlayerReadyMessage`, the
 * app sets `nativeBridge` on the frame's window and calls `initializePreview`.
 */

import type { StorageOwner } from '../content-origin/kept-storage';
import type { ContentStage } from '../content-origin/stage';
import type { Recording } from '../recorder/types';

export type { Recording };

export interface PluginReference {
  id: string;
  ver: string | number;
  type: string;
}

export interface OverlaySwitches {
  showOverlay?: boolean;
  showNext?: boolean;
  showPrevious?: boolean;
  showSubmit?: boolean;
  showReload?: boolean;
  showContentClose?: boolean;
  showUser: boolean;
  enableUserSwitcher: boolean;
  menu?: { showTeachersInstruction?: boolean };
}

/** Settings of the content player. */
export interface PlayerConfig {
  showEndPage: boolean;
  /** Which template ends contents of these types. */
  endPage: { template: string; contentType: string[] }[];
  splash: { text: string; icon: string; bgImage: string; webLink: string };
  overlay: OverlaySwitches;
  plugins: PluginReference[];
  /** Texts that take the place of the player's own, by their names there. */
  languageInfo?: Record<string, string>;
}

export interface PlayerCorrelation {
  id: string;
  type: string;
}

export interface PlayerRollup {
  l1?: string;
  l2?: string;
  l3?: string;
  l4?: string;
}

/** What the player's telemetry tells of the launch. */
export interface PlayerContext {
  did: string;
  /** Address of the platform's server. */
  origin: string;
  pdata: { id: string; pid?: string; ver: string };
  objectRollup: PlayerRollup;
  sid: string;
  actor: { id: string; type?: string };
  deeplinkBasePath: string;
  /** The organisation of a signed-in user. */
  contextRollup?: PlayerRollup;
  cdata: PlayerCorrelation[];
  channel: string;
}

/** The collections above a content, the outermost first. */
export type PlayerHierarchy = { identifier: string; contentType: string }[];

/** As much of the app's content record as the player relies on. */
export interface PlayerContent {
  identifier: string;
  mimeType: string;
  /** The record as the server has it. */
  contentData: object;
  basePath: string;
  isAvailableLocally: boolean;
  /** Who has brought it, as far as that is known. */
  source?: StorageOwner['source'];
  hierarchyInfo?: PlayerHierarchy;
  rollup?: PlayerRollup;
}

export interface PlayerUser {
  uid: string;
  handle: string;
  name?: string;
  grade?: string[];
  /** Names of the grades by their codes. */
  gradeValueMap?: Record<string, string>;
  gradeValue?: Record<string, string> | '';
  profileImage?: string;
  isGroupUser?: boolean;
}

export interface PlayerUserRequest {
  local: boolean;
  server: boolean;
  groupId: string;
}

/** All that the content player is started with. */
export interface PlayerLaunchConfig<Content extends PlayerContent = PlayerContent> {
  metadata: Content;
  config: PlayerConfig;
  context: PlayerContext;
  appContext: PlayerUserRequest;
  /** A lesson's document, as JSON text or record; `{}` for all else. Without it the player asks the server. */
  data?: string | object;
  /** The actor's id, set by the player screen. */
  uid?: string;
}

export interface RelevantContent {
  next?: { content: PlayerContent };
  prev?: { content: PlayerContent };
}

/** What the player can ask of the app, with the parameters and the answer of each action. */
export interface PlayerActions {
  getCurrentUser(): Promise<PlayerUser>;
  getAllUserProfile(request?: PlayerUserRequest): Promise<PlayerUser[]>;
  setUser(uid: string): Promise<boolean>;
  getContent(contentId: string): Promise<PlayerContent>;
  getContentList(filter: object): Promise<PlayerContent[]>;
  /** The request is the JSON text of {contentIdentifier, hierarchyInfo, next, prev}. */
  getRelevantContent(request: string): Promise<RelevantContent>;
  getRelatedContent(): void;
  sendFeedback(feedback: object): Promise<unknown>;
  languageSearch(filter: object): void;
  /** Close the player; its telemetry has ended. */
  endPelmaCanvas(): void;
  showExitConfirmPopup(): void;
  endContent(): void;
  launchContent(): void;
  /** One telemetry event as JSON text. */
  send(event: string, apiName?: string): void;
}

export type PlayerAction = keyof PlayerActions;

/** What the app puts on its own window, before it makes the frame. */
export interface PlayerHost {
  handleAction<Action extends PlayerAction>(
    methodName: Action,
    params?: Parameters<PlayerActions[Action]>,
  ): ReturnType<PlayerActions[Action]>;
  /** The user wants a content that the player can't play in place. */
  onContentNotFound?(identifier: string, hierarchyInfo?: PlayerHierarchy): void;
  /** The player goes on to another content in place. */
  onContentChange?(identifier: string, hierarchyInfo?: PlayerHierarchy): void;
  onUserSwitch?(selectedUser: { uid: string }): void;
  /** The content can't be played. The player tells the user, and may stay open. */
  onPlayFailed?(): void;
  /** Where foreign code plays. The app cleans up there when the player has gone. */
  readonly contentStage?: ContentStage;
}

/** The phone, as far as the player may use it. What a phone can't do is absent. */
export interface NativeBridge {
  /** Shows a message in the app, where it outlives the frame. */
  showToast(message: string): void;
  /** Opens an address in the phone's own browser. */
  openInBrowser(url: string): Promise<void>;
  /** Removes a recording from the app's data folder. */
  removeFile?(path: string): Promise<void>;
  /** The app's data folder, ending in "/". */
  dataDirectory?: string;
  /** The address under which the frame loads a file of the device. */
  fileAddress?(path: string): string;
  /** A take of the microphone into a file of the data folder. */
  openRecording?(path: string): Recording;
  /** Tells the keyboard's height, and 0 when it has gone: only the app's window can measure it. Answers how to stop. */
  onKeyboardHeight?(listener: (height: number) => void): () => void;
  /** Closes the whole app. */
  exitApp?(): void;
  startApp?(packageId: string): Promise<void>;
  openStorePage?(packageId: string): Promise<void>;
  /** Only in a build of the player that other apps start. */
  readIntentExtra?(name: string): Promise<string | undefined>;
  initializeSdk?(appQualifier: string): Promise<void>;
}

/** The frame's window. All of it is there once the frame has said that it is ready, and answers synchronously. */
export interface PlayerWindow {
  nativeBridge?: NativeBridge;
  initializePreview(configuration: PlayerLaunchConfig): void;
  DrovanRendererAPI: {
    getCurrentStageId(): string;
    /** True for the back event while a menu or popup is open: dispatching the event closes it. */
    hasEventListener(type: 'renderer:device:back'): boolean;
    dispatchEvent(type: 'renderer:device:back' | 'renderer:telemetry:end'): void;
  };
  DrovanRendererEvents: { 'renderer:device:back': 'renderer:device:back' };
  TelemetryService: {
    interact(type: string, id: string, extype: string, data: { type: string; stageId: string }): unknown;
    interrupt(type: string, stageId: string): unknown;
    exit(stageId: string): void;
  };
  /** There while an interactive lesson is loaded. */
  Renderer?: { running: boolean };
}

/** Where the frame's page is. */
export type PlayerPageAddress = '/content-player/preview.html?isMobile=true';

/** Posted by the frame to the app's window after each load: `initializePreview` can be called. */
export type PlayerReadyMessage = 'renderer:player:ready';

/** Posted by the frame to its own window when a content with answers has ended: they can go to its course. */
export type SubmitScoreMessage = 'renderer:question:submitscore';

/** Posted by the app to the frame when it goes to the background. */
export type PauseMessage = 'pause.youtube';
