import { inject } from '@angular/core';
import type { CorrelationData, Rollup, TelemetryObject } from '@sdk';
import {
  type Environment,
  type ID,
  type ImpressionSubtype,
  ImpressionType,
  type InteractSubtype,
  InteractType,
  type PageId,
} from '@src/app/constants';
import { TelemetryGeneratorService, type ValueMap } from '@src/services/telemetry-generator.service';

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
  subtype?: ImpressionSubtype;
}

/** The events of one screen or popup. */
export class ScreenTelemetry {
  constructor(
    private readonly generator: TelemetryGeneratorService,
    private readonly where: () => { pageId: PageId; env: Environment },
  ) {}

  viewed(details: ImpressionDetails = {}): void {
    const { type = ImpressionType.VIEW, subtype = '', pageId, env, object, rollup, correlation } = this.placed(details);
    const { id, type: objectType, version } = object ?? {};
    this.generator.generateImpressionTelemetry(
      type,
      subtype,
      pageId,
      env,
      id,
      objectType,
      version,
      rollup,
      correlation,
    );
  }

  touched(subtype: InteractSubtype | '', details?: InteractDetails): void {
    this.interact(InteractType.TOUCH, subtype, details);
  }

  interact(type: InteractType, subtype: InteractSubtype | '', details: InteractDetails = {}): void {
    const { env, pageId, object, values, rollup, correlation, id } = this.placed(details);
    this.generator.generateInteractTelemetry(type, subtype, env, pageId, object, values, rollup, correlation, id);
  }

  /** `isNavBack` tells the header's arrow from the phone's button. */
  back(isNavBack: boolean, details: EventContext & { identifier?: string } = {}): void {
    const { pageId, env, identifier, correlation, rollup, object } = this.placed(details);
    this.generator.generateBackClickedTelemetry(pageId, env, isNavBack, identifier, correlation, rollup, object);
  }

  private placed<Details extends EventContext>(details: Details) {
    const { pageId, env } = this.where();
    return { ...details, pageId: details.pageId ?? pageId, env: details.env ?? env };
  }
}

type Given<T> = T | (() => T);
const valueOf = <T extends string>(given: Given<T>): T => (typeof given === 'function' ? given() : given);

/** Gives a screen its page id and environment once; as a function when it can change. Call it while the screen is created. */
export function screenTelemetry(pageId: Given<PageId>, env: Given<Environment>): ScreenTelemetry {
  return new ScreenTelemetry(inject(TelemetryGeneratorService), () => ({ pageId: valueOf(pageId), env: valueOf(env) }));
}
