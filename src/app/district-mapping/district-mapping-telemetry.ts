/*
 * Reports what happens on the location screen, from its first view to leaving it, through one
 * ScreenTelemetry made in the constructor. Views, suggestions, submissions and captures carry the
 * same correlation, which ties them to the location feature. For a submission, changeOf compares
 * the chosen with the suggested place, and its result decides both type and subtype.
 */
import { Environment, featureIdMap, ID, InteractSubtype, InteractType, PageId } from '@src/app/constants';
import { type ScreenTelemetry, screenTelemetry } from '@src/util/screen-telemetry';

const correlation = featureIdMap.location.LOCATION_CAPTURE;

/** Names of a state and a district. */
export interface Place {
  state?: string;
  district?: string;
}

/** Tells how users give their location, and whether the one that was suggested to them was right. */
export class DistrictMappingTelemetry {
  private readonly telemetry: ScreenTelemetry;

  /** Make it while the page is created. */
  constructor(isGuestEdit: boolean) {
    this.telemetry = screenTelemetry(PageId.DISTRICT_MAPPING, isGuestEdit ? Environment.USER : Environment.ONBOARDING);
  }

  viewed(): void {
    this.telemetry.viewed({ correlation });
  }

  suggested(): void {
    const values = { isAutoPopulated: true };
    this.telemetry.interact(InteractType.VISIBLE, '', { values, correlation, id: ID.IP_BASED_LOCATION_SUGGESTION });
  }

  submitted(chosen: Place, suggested: Place, isPopulatedLocation: boolean): void {
    const subtype = changeOf(chosen, suggested);
    // The empty string from changeOf is falsy, so an accepted suggestion is sent as
    // LOCATION_UNCHANGED with an empty subtype.
    const type = subtype ? InteractType.LOCATION_CHANGED : InteractType.LOCATION_UNCHANGED;
    this.telemetry.interact(type, subtype, { values: { isPopulatedLocation }, correlation, id: ID.SUBMIT_CLICKED });
  }

  captured(isAutoPopulated: boolean, isEdited: boolean): void {
    this.telemetry.touched(InteractSubtype.LOCATION_CAPTURED, { values: { isAutoPopulated, isEdited }, correlation });
  }

  back(isNavBack: boolean): void {
    this.telemetry.back(isNavBack);
  }
}

/**
 * Compares names strictly: a name against a missing one is a change, two missing ones are not.
 * Vasantpur and Amrapur against Neelkot and Himsagar gives STATE_DIST_CHANGED.
 */
function changeOf(chosen: Place, suggested: Place): InteractSubtype | '' {
  const isStateChanged = chosen.state !== suggested.state;
  const isDistrictChanged = chosen.district !== suggested.district;
  if (isStateChanged && isDistrictChanged) return InteractSubtype.STATE_DIST_CHANGED;
  if (isStateChanged) return InteractSubtype.STATE_CHANGED;
  return isDistrictChanged ? InteractSubtype.DIST_CHANGED : '';
}
