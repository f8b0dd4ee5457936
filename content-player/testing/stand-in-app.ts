/*
 * Hosts the built player in an iframe and answers it as the app would, so that tests can read back
 * what the player asked for and reported. A test awaits `load`, which puts the callbacks on the
 * test's own window and waits for the page's ready message, and then calls `start`, which hands
 * over content, user and settings. Telemetry that arrives as the action "send" lands in `sent`,
 * other actions in `calls`. The callbacks are globals, so a second instance that loads takes them
 * over from the first.
 */
import type * as Contract from '@platform/player/types';

/** An event as the app gets it. */
export interface SentEvent {
  eid: string;
  actor: { id: string };
  context: { pdata: { pid: string }; cdata: Contract.PlayerCorrelation[]; [field: string]: unknown };
  object: { id: string; ver: string; rollup: Contract.PlayerRollup };
  edata: Record<string, unknown>;
}

export interface PlayOptions {
  content: Contract.PlayerContent;
  /** On top of the app's settings. */
  config?: Record<string, unknown>;
  context?: Record<string, unknown>;
  data?: string | object;
  /** The first one is playing. */
  users?: Contract.PlayerUser[];
  actions?: { [Action in Contract.PlayerAction]?: (...params: never[]) => unknown };
  /** What actions resolve with, for a test that can hand over only data. */
  answers?: Partial<Record<Contract.PlayerAction, unknown>>;
  size?: [width: number, height: number];
}

const PAGE: Contract.PlayerPageAddress = '/content-player/preview.html?isMobile=true';

/** A content on the device, as the app hands it over. */
export function contentRecord(
  record: Partial<Contract.PlayerContent> & Pick<Contract.PlayerContent, 'mimeType'>,
): Contract.PlayerContent {
  const { identifier = 'do_1', mimeType, basePath = '/sample-platform/files', isAvailableLocally = true } = record;
  // The record's own fields replace the defaults, but for local content `streamingUrl` comes last
  // and is always `basePath`. With `isAvailableLocally: false` it is there only if the record
  // brings it.
  const contentData = {
    identifier,
    mimeType,
    name: 'A lesson',
    pkgVersion: '1',
    ...record.contentData,
    ...(isAvailableLocally && { streamingUrl: basePath }),
  };
  return { ...record, identifier, basePath, isAvailableLocally, contentData };
}

/** Plays the part of the app's player screen, and notes all that the player tells it. */
export class StandInApp {
  readonly frame = document.createElement('iframe');
  /** The actions but "send". */
  readonly calls: { name: string; params?: unknown[] }[] = [];
  readonly sent: SentEvent[] = [];
  readonly toasts: string[] = [];
  readonly opened: string[] = [];
  readonly notFound: { identifier: string; hierarchyInfo?: unknown }[] = [];
  readonly switchedTo: string[] = [];
  /** Messages that the frame's window got. */
  readonly messages: unknown[] = [];

  constructor(private readonly options: PlayOptions) {}

  get window() {
    // The frame has no window until `load` has appended it, so the getters and methods that build
    // on this one fail before then.
    return this.frame.contentWindow as Window & typeof globalThis & Contract.PlayerWindow;
  }

  get document(): Document {
    return this.window.document;
  }

  get closed(): boolean {
    return this.calls.some(({ name }) => name === 'endPelmaCanvas');
  }

  /** Makes the frame and waits for the player's page. */
  async load(): Promise<this> {
    Object.assign(window, {
      handleAction: (name: Contract.PlayerAction, params?: unknown[]) => this.handleAction(name, params),
      onContentNotFound: (identifier: string, hierarchyInfo: unknown) =>
        this.notFound.push({ identifier, hierarchyInfo }),
      onUserSwitch: ({ uid }: { uid: string }) => this.switchedTo.push(uid),
    });
    const [width, height] = this.options.size?.map((side) => `${side}px`) ?? ['100%', '100%'];
    const allow = "autoplay; fullscreen; media-playback-while-not-visible 'none'";
    Object.assign(this.frame, { id: 'contentPlayer', title: 'player', allow, src: PAGE });
    Object.assign(this.frame.style, { position: 'fixed', inset: '0', zIndex: '99999', border: '0', width, height });
    await new Promise<void>((resolve) => {
      const ready: Contract.PlayerReadyMessage = 'renderer:player:ready';
      // Listens before the frame is appended, so the message can't be missed. The source is
      // compared because other windows may post to this one too.
      window.addEventListener('message', ({ source, data }) => source === this.window && data === ready && resolve());
      document.body.append(this.frame);
    });
    this.window.addEventListener('message', ({ data }) => this.messages.push(data));
    // The test fails with it.
    this.window.addEventListener('unhandledrejection', ({ reason }) => reportError(reason));
    const open = async (url: string) => void this.opened.push(url);
    this.window.nativeBridge = { showToast: (message) => this.toasts.push(message), openInBrowser: open };
    return this;
  }

  start(): this {
    const { content, config, context, data = {} } = this.options;
    // The fallback user stands in only when `users` is left out; an empty list would throw here.
    const [{ uid }] = this.users;
    // `context` and `config` are merged at their top level only: a config of `{ overlay: {
    // showUser: true } }` replaces the whole overlay, and `enableUserSwitcher` is gone with it.
    this.window.initializePreview({
      metadata: content,
      data,
      uid,
      appContext: { local: true, server: false, groupId: '' },
      context: {
        did: 'device',
        sid: 'session',
        channel: 'channel',
        origin: location.origin,
        pdata: { id: 'quorvel.app', pid: 'quorvel.app', ver: '1.0' },
        actor: { id: uid, type: 'User' },
        objectRollup: content.rollup ?? {},
        deeplinkBasePath: '',
        cdata: [{ id: 'offline', type: 'PlayerLaunch' }],
        ...context,
      },
      config: {
        showEndPage: false,
        endPage: [{ template: 'assessment', contentType: ['SelfAssess'] }],
        splash: { webLink: '', text: '', icon: '', bgImage: 'assets/icons/splacebackground_1.png' },
        overlay: { enableUserSwitcher: true, showUser: false },
        plugins: [{ id: 'org.quorvel.player.endpage', ver: '1.1', type: 'plugin' }],
        ...config,
      },
    });
    return this;
  }

  events(eid?: string): SentEvent[] {
    return this.sent.filter((event) => !eid || event.eid === eid);
  }

  dispatch(type: string, target?: unknown, data?: unknown): void {
    Reflect.apply(this.window.DrovanRendererAPI.dispatchEvent, undefined, [type, target, data]);
  }

  /** The phone's back button. False when the player had nothing to close, and the app would ask whether to leave. */
  back(): boolean {
    // Asked before the dispatch, since a listener may remove itself while it handles the event,
    // and the answer would then be false.
    const isTaken = this.window.DrovanRendererAPI.hasEventListener('renderer:device:back');
    if (isTaken) this.dispatch('renderer:device:back');
    return isTaken;
  }

  private get users(): Contract.PlayerUser[] {
    return this.options.users ?? [{ uid: 'asha', handle: 'Asha' }];
  }

  private handleAction(name: Contract.PlayerAction, params?: unknown[]): unknown {
    if (name === 'send') return void this.sent.push(JSON.parse(params?.[0] as string));
    // The list is copied, so entries that the caller later adds or replaces don't alter the note.
    this.calls.push({ name, params: params && [...params] });
    const action = this.options.actions?.[name];
    // A test's own action wins over `answers`, and its result goes back as it is, even when that
    // is undefined.
    if (action) return Reflect.apply(action, undefined, params ?? []);
    // The current user follows the last switch: after a switch to the second user's `uid`, that
    // one is returned. Without a switch, or with a `uid` that isn't in the list, it is the first.
    const answers: PlayOptions['answers'] = {
      getCurrentUser: this.users.find(({ uid }) => uid === this.switchedTo.at(-1)) ?? this.users[0],
      getAllUserProfile: this.users,
      setUser: true,
      getRelevantContent: {},
      sendFeedback: true,
      ...this.options.answers,
    };
    // Each call gets its own clone, so the player can't change the test's data. Cloning throws on
    // functions, so answers that hold some belong in `actions`. Names without an answer return
    // undefined, not a promise.
    return name in answers ? Promise.resolve(structuredClone(answers[name])) : undefined;
  }
}
