import type { CorrelationData, HierarchyInfo, Rollup, TelemetryObject } from '@sdk';
import type { EventContext } from '@src/util/screen-telemetry';

/** The enrolment that a content is played for. */
export interface PlayedCourse {
  identifier?: string;
  batchId?: string;
  userId?: string;
}

/** A content that the player hands back, as it can't play it in place. */
export interface NextContent {
  identifier: string;
  hierarchyInfo?: HierarchyInfo[];
}

/** What a screen tells of a content that it plays or deletes. */
export interface ContentInfo {
  telemetryObject: TelemetryObject;
  rollUp: Rollup;
  correlationList?: CorrelationData[];
  hierachyInfo?: HierarchyInfo[];
  course?: PlayedCourse;
}

/** What the events of a play or a delete are about. */
export const eventContext = ({ telemetryObject, rollUp, correlationList }: ContentInfo): EventContext => ({
  object: telemetryObject,
  rollup: rollUp,
  correlation: correlationList,
});
