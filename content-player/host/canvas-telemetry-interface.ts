import { callApp } from './app-window';
import { isInApp } from './page';

export interface TelemetrySender {
  send(event: string, apiName?: string): unknown;
}

/** Without an app events are only noted here; the sync plugin posts them. */
export const telemetry_web = {
  tList: [] as string[],
  async send(event: string): Promise<boolean> {
    this.tList.push(event);
    return true;
  },
};

export const telemetry: TelemetrySender = isInApp
  ? { send: (event, apiName) => callApp('send', event, apiName) }
  : telemetry_web;
