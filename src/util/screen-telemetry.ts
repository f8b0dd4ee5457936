import { inject } from '@angular/core';
import type { CorrelationData, Rollup, SdkTelemetryService, TelemetryObject } from '@sdk';
import {
  type Environment,
  type ID,
  type ImpressionSubtype,
  ImpressionType,
  InteractSubtype,
  InteractType,
  type LaunchType,
  type PageId,
} from '@src/app/constants';
import { TELEMETRY_SERVICE } from '@src/config/sdk-tokens';
import type { Observable } from 'rxjs';

/** What an interaction tells besides its fixed fields. */
export type ValueMap = Record<string, unknown>;

/** What an event is about. */
export interface EventContext {
  object?: TelemetryObject;
  rollup?: Rollup;
  correlation?: CorrelationData[];
  /** For the odd event that names another page or environment than the screen's. */
  pageId?: PageId;
  env?: Environment;
}

export interface InteractDetails extends EventContext {
  values?: ValueMap;
  id?: ID;
}

export interface ImpressionDetails extends EventContext {
  /** A view when absent. */
  type?: ImpressionType;
  subtype?: ImpressionSubtype | '';
}

/** The events of one screen or popup. Every operation returns at once: nobody waits for an event to be stored. */
export class ScreenTelemetry {
  constructor(
    private readonly telemetry: SdkTelemetryService,
    private readonly where: () => { pageId: PageId; env: Environment },
  ) {}

  viewed({ type = ImpressionType.VIEW, subtype = '', ...context }: ImpressionDetails = {}): void {
    const { id, type: objType, version } = context.object ?? {};
    const object = { objId: id ?? '', objType: objType ?? '', objVer: String(version ?? '') };
    store(this.telemetry.impression({ type, subType: subtype, ...this.placed(context), ...object }));
  }

  touched(subtype: InteractSubtype | '', details?: InteractDetails): void {
    this.interact(InteractType.TOUCH, subtype, details);
  }

  interact(
    type: InteractType | LaunchType,
    subType: InteractSubtype | '',
    { values, id, ...context }: InteractDetails = {},
  ): void {
    const placed = this.placed(context);
    const object = objectFields(context.object);
    store(this.telemetry.interact({ type, subType, valueMap: values, id: id || placed.pageId, ...placed, ...object }));
  }

  /** `isNavBack` tells the header's arrow from the phone's button. */
  back(isNavBack: boolean, { identifier, ...context }: EventContext & { identifier?: string } = {}): void {
    const subtype = isNavBack ? InteractSubtype.NAV_BACK_CLICKED : InteractSubtype.DEVICE_BACK_CLICKED;
    this.touched(subtype, { ...context, values: identifier ? { identifier } : {} });
  }

  private placed({ pageId, env, rollup, correlation }: EventContext) {
    const here = this.where();
    return { pageId: pageId ?? here.pageId, env: env ?? here.env, rollup, correlationData: correlation };
  }
}

export function store(event: Observable<boolean>): void {
  event.subscribe({ error: (error) => console.error('A telemetry event was not stored', error) });
}

export function objectFields(object?: TelemetryObject) {
  if (!object) return {};
  // Callers hand in records of contents, whose version may be a number.
  const { id, type, version } = object;
  return { objId: id || undefined, objType: type || undefined, objVer: version ? String(version) : undefined };
}

type Given<T> = T | (() => T);
const valueOf = <T extends string>(given: Given<T>): T => (typeof given === 'function' ? given() : given);

/** Gives a screen its page id and environment once; as a function when it can change. Call it while the screen is created. */
export function screenTelemetry(pageId: Given<PageId>, env: Given<Environment>): ScreenTelemetry {
  return new ScreenTelemetry(inject(TELEMETRY_SERVICE), () => ({ pageId: valueOf(pageId), env: valueOf(env) }));
}
