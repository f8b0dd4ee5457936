/*
 * Passes each finished event first to the page's bus and then to the host. The two ready-made
 * dispatchers share the shape of the class, whose own methods only log a reminder for subclasses.
 */
import { Class } from '../core/class';
import { EventBus } from '../core/event-bus';
import { telemetry } from '../host/canvas-telemetry-interface';

/** Takes finished events to the page's bus and to the host. */
export class IDispatcher extends Class {
  override init(): void {
    this.initDispatcher();
  }

  initDispatcher(): void {
    console.info('Subclass should implement initDispatcher');
  }

  dispatch(_event: object | string): void {
    console.info('Subclass should implement dispatch');
  }
}

export const webDispatcher = {
  type: 'webDispatcher',
  dispatch(event: object | string): void {
    // Text passes unchanged, so an event that is already serialized isn't quoted a second time.
    const payload = typeof event === 'string' ? event : JSON.stringify(event);
    EventBus.dispatch('telemetryEvent', payload);
    // The wrapping accepts an answer that is no promise, and a rejected send is logged instead of
    // going unhandled.
    Promise.resolve(telemetry.send(payload)).catch((error) => console.error('Error', error));
  },
};

export const deviceDispatcher = {
  type: 'deviceDispatcher',
  dispatch(event: object | string): void {
    EventBus.dispatch('telemetryEvent', event);
    telemetry.send(JSON.stringify(event), 'sendTelemetry');
  },
};
