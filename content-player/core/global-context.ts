import type { GlobalConfig } from './config';
import { globalConfig } from './state';

/** The content whose telemetry session is open, under both spellings that its readers use. */
export interface Game {
  id: string;
  ver: string;
  identifier?: string;
  pkgVersion?: string | number;
  contentExtras?: string | object;
}

/** The next value of a lesson's parameter: never below 0, and back to 0 at its maximum. */
export function nextParamValue(current: unknown, value: unknown, increment?: number, maximum?: number): unknown {
  const next = increment ? Number(current || 0) + increment : value;
  return Number(next) < 0 || (maximum && Number(next) >= maximum) ? 0 : next;
}

class Context {
  user: { uid?: string } = {};
  game: Game = { id: '', ver: '' };
  /** The parameters that all lessons of the page share. */
  readonly _params: Record<string, unknown> = Object.create(null);
  /** Evaluators that plugins brought, by item type in lower case. Those of the shown page lie over those that stay. */
  registerEval: Record<string, unknown> = Object.create(Object.create(null));
  currentContentId?: string;
  currentContentMimeType?: string;
  previousContentId?: string;
  previousContentMimeType?: string;

  get config(): GlobalConfig {
    return globalConfig.value;
  }

  setGame(id: string, ver: string | number): void {
    this.game = { ...this.game, id, ver: String(ver), identifier: id, pkgVersion: ver };
  }

  setParam(name: string, value: unknown, increment?: number, maximum?: number): void {
    if (name === 'user') return console.error('user param can not set');
    this._params[name] = nextParamValue(this._params[name], value, increment, maximum);
  }

  getParam(name: string): unknown {
    return this._params[name];
  }
}

export const GlobalContext = new Context();
