import type { PlayerCorrelation } from '@platform/player/types';
import type { OtherData } from '../core/config';
import { Renderer } from '../core/state';
import { InActiveEvent, TelemetryEvent } from './telemetry-event';
import { exitWholeApp, TelemetryServiceUtil } from './telemetry-util';
import type * as T from './types';
import { TelemetryV1Manager } from './v1-manager';
import { TelemetryV2Manager } from './v2-manager';
import { TelemetryV3Manager } from './v3-manager';

type Raised = TelemetryEvent | InActiveEvent;
type Request = (manager: T.TelemetryManager) => TelemetryEvent | undefined | void;

/**
 * The page's one way to raise telemetry. Each request goes to the manager of the version in use, whose events reach
 * the app, and to one that builds the same as a legacy record. While it isn't active, requests do nothing.
 */
export class PlayerTelemetry implements T.Session {
  _version = '3.0';
  isActive = false;
  _config?: typeof TelemetryServiceUtil._config;
  instance?: T.TelemetryManager;
  instanceV2?: T.TelemetryManager;
  _gameData?: T.GameData;
  _parentGameData?: T.GameData;
  _user: { uid?: string } = {};
  _correlationData: PlayerCorrelation[] = [];
  _otherData: OtherData = {};
  /** The legacy records since the last exit, oldest first. */
  _data: TelemetryEvent[] = [];
  readonly mouseEventMapping = { click: 'TOUCH', dblclick: 'CHOOSE', mousedown: 'DROP', pressup: 'DRAG' };

  eventDispatcher: T.Session['eventDispatcher'] = () =>
    console.warn(
      'Framework should handle dispatching of event by overwiting this function with dispatching event function',
    );

  /** Only the first call counts. */
  async init(
    gameData: T.GameData | undefined,
    user: { uid?: string },
    correlationList: PlayerCorrelation[] = [],
    otherData: OtherData = {},
  ): Promise<boolean> {
    if (this.instance) return true;
    this._user = user;
    this._parentGameData = this._gameData = gameData;
    this._correlationData = correlationList;
    this._otherData = otherData;
    this.getTelemetryIntance(this._version);
    this.instanceV2 = new TelemetryV2Manager(this);
    if (!gameData) throw new Error('Game data is empty.');
    if (!gameData.id || !gameData.ver) throw new Error('Invalid game data.');
    this._config = await TelemetryServiceUtil.getConfig();
    this.isActive = this._config.isActive;
    return true;
  }

  async webInit(gameData: T.GameData, user: { uid?: string }): Promise<boolean> {
    await this.init(gameData, user);
    this.start(gameData.id, gameData.ver, {});
    return true;
  }

  getTelemetryIntance(version: string): T.TelemetryManager {
    this._version = version;
    if (version === '1.0') return (this.instance = new TelemetryV1Manager(this));
    const isSecond = ['2.0', '2.1', '2.2'].includes(version);
    return (this.instance = isSecond ? new TelemetryV2Manager(this) : new TelemetryV3Manager(this));
  }

  /** Opens a session, unless this content has one. */
  start(id: string, ver: string | number, data?: T.StartData): Raised {
    if (!this.isActive) {
      console.warn('TelemetryService is not active.');
      return new InActiveEvent();
    }
    const game = (this._gameData = { id, ver: String(ver) });
    if (this.instance?._start.some((open) => open.id === id)) return new InActiveEvent();
    return this.build((manager) => manager.start(id, game.ver, data));
  }

  /** Closes the latest session. */
  end(data: T.EndData = {}): Raised {
    return this.raise((manager) => manager.end(data));
  }

  /** `eid` names the legacy record; `options` adds correlation entries to this one event. */
  interact(
    type: string,
    id: string,
    _extype?: string,
    data: T.InteractData = {},
    eid?: string,
    options?: T.InteractOptions,
  ): Raised {
    return this.raise((manager) => manager.interact(type, id, data, eid, options));
  }

  /** Starts the clock of a question. Keep the answer for `assessEnd`. */
  assess(qid: string, subject?: string, qlevel?: string, data?: T.AssessData): Raised {
    if (qid) Renderer.value?.theme?.noteQuestion(qid, false);
    return this.build((manager) => manager.assess(qid, subject, qlevel, data));
  }

  assessEnd(handle: Raised | undefined, result: T.AssessResult): Raised {
    if (!(handle instanceof TelemetryEvent)) {
      console.error('question id is required to create assess event.');
      return new InActiveEvent();
    }
    Renderer.value?.theme?.noteQuestion(String(handle.event.edata.eks['qid']), true);
    return this.raise((manager) => manager.assessEnd(handle, result));
  }

  error(data: T.ErrorData): Raised {
    return this.raise((manager) => manager.error?.(data));
  }

  interrupt(type: string, stageId?: string, eid?: string): Raised {
    return this.raise((manager) => manager.interrupt(type, stageId, eid));
  }

  navigate(fromStage: T.StageId, toStage: T.StageId, data: T.NavigateData = {}): Raised {
    if (this._version === '1.0') return new InActiveEvent();
    return this.raise((manager) => manager.navigate?.(fromStage, toStage, data));
  }

  itemResponse(data: T.ResponseData): Raised {
    return this.build((manager) => manager.itemResponse?.(data));
  }

  sendFeedback(data: T.Fields): Raised {
    return this.getInstance()?.sendFeedback?.(data) ?? new InActiveEvent();
  }

  xapi(data: T.Fields): Raised {
    return this.getInstance()?.xapi?.(data) ?? new InActiveEvent();
  }

  /** Takes over what a lesson in a frame of its own has reported, as an event of this session. */
  relay(report: T.Report): void {
    this.getInstance()?.relay?.(report);
  }

  /** Events of version 3 carry the new user from the next start on. */
  setUser(user: { uid?: string }, stageId?: string, eid?: string): void {
    this._user = user;
    this.interact('TOUCH', 'pc_userswitch', 'TOUCH', { ...user, stageId }, eid);
  }

  /** Ends what is open; nothing is raised after it. */
  exit(stageId?: string): void {
    if (!this.isActive) return;
    this._data = [];
    for (let open = this.instance?._start.length ?? 0; open > 0; open--) this.end({ stageid: stageId });
    this.isActive = false;
  }

  /** Closes the whole app a few seconds later. `exit` only ends the player's events. */
  exitApp(): void {
    exitWholeApp();
  }

  exitWithError(error: unknown): void {
    console.error('The app is closed after an error', error);
    this.instance?.exitApp();
  }

  getInstance(): T.TelemetryManager | undefined {
    return this.isActive ? this.instance : undefined;
  }

  getGameData(): T.GameData | undefined {
    return this.isActive ? this._gameData : undefined;
  }

  getGameId(): string | undefined {
    return this.getGameData()?.id;
  }

  getGameVer(): string | undefined {
    return this.getGameData()?.ver;
  }

  getMouseEventMapping(): Record<string, string> {
    return this.mouseEventMapping;
  }

  flushEvent<Record extends Raised | undefined>(record: Record): Record {
    if (record instanceof TelemetryEvent && record.event.ver === '2.1') this._data.push(record);
    record?.flush();
    return record;
  }

  logError(eventName: string, message: unknown): void {
    const detail = { eventName, message, time: Date.now() };
    console.error('TelemetryService Error:', JSON.stringify(detail));
    document.body.dispatchEvent(new CustomEvent('logError', { detail, bubbles: true, cancelable: true }));
  }

  print(): void {
    console.info(this._data.length ? JSON.stringify(this._data.map(({ event }) => event)) : 'No events to print.');
  }

  /** Hands a request to both managers, and answers the legacy record. */
  private build(request: Request): Raised {
    if (!this.isActive || !this.instance || !this.instanceV2) return new InActiveEvent();
    request(this.instance);
    return request(this.instanceV2) ?? new InActiveEvent();
  }

  private raise(request: Request): Raised {
    return this.flushEvent(this.build(request));
  }
}

export const TelemetryService = new PlayerTelemetry();
