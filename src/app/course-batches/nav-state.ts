/*
 * Types what the opener of the batches page hands over: batches, course and telemetry data.
 */
import type { ContentData, CorrelationData, CourseBatch, Rollup, TelemetryObject } from '@sdk';

export interface CourseBatchesNavState {
  ongoingBatches: CourseBatch[];
  upcommingBatches: CourseBatch[];
  course: ContentData;
  objRollup?: Rollup;
  corRelationList?: CorrelationData[];
  telemetryObject?: TelemetryObject;
}
