import type { ServerProfile } from '@sdk';
import type { PageId } from '@src/app/constants';

export interface DistrictMappingNavState {
  /** Absent counts as true. */
  isShowBackButton?: boolean;
  /** The signed-in user's record, to be edited. */
  profile?: ServerProfile & { uid?: string };
  /** "guest-profile" edits the location of a guest. */
  source?: PageId;
}
