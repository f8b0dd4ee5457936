import type { CorrelationData, EnrolledCourse, HierarchyInfo, Rollup, TelemetryObject } from '@sdk';
import type { EventContext } from '@src/util/screen-telemetry';

/** The enrolment that a content is played for. */
export type PlayedCourse = Partial<
  Pick<EnrolledCourse, 'identifier' | 'courseId' | 'batchId' | 'userId'> & { batch: { status?: number } }
>;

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
