import type { CorrelationData, PlayerLaunchConfig } from '@sdk';
import type { PlayedCourse } from '@src/services/content/content-info';

export interface PlayerNavState {
  config: PlayerLaunchConfig;
  course?: PlayedCourse;
  /** The play began in a table of contents, and ends on the content's own page. */
  isFromTOC?: boolean;
  corRelation?: CorrelationData[];
}
