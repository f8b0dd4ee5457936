import { inject, Injectable } from '@angular/core';
import {
  Environment,
  featureIdMap,
  ID,
  ImpressionType,
  InteractSubtype,
  InteractType,
  PageId,
} from '@src/app/constants';
import { TelemetryGeneratorService } from '@src/services/telemetry-generator.service';

const { DISTRICT_MAPPING } = PageId;
const { LOCATION_CAPTURE } = featureIdMap.location;

/** Names of a state and a district. */
export interface Place {
  state?: string;
  district?: string;
}

/** Tells how users give their location, and whether the one that was suggested to them was right. */
@Injectable({ providedIn: 'root' })
export class DistrictMappingTelemetry {
  private readonly telemetry = inject(TelemetryGeneratorService);

  viewed(env: string): void {
    const { VIEW } = ImpressionType;
    this.telemetry.generateImpressionTelemetry(
      VIEW,
      '',
      DISTRICT_MAPPING,
      env,
      '',
      '',
      '',
      undefined,
      LOCATION_CAPTURE,
    );
  }

  suggested(env: string): void {
    this.interact(InteractType.VISIBLE, '', env, { isAutoPopulated: true }, ID.IP_BASED_LOCATION_SUGGESTION);
  }

  submitted(env: string, chosen: Place, suggested: Place, isPopulatedLocation: boolean): void {
    const subtype = changeOf(chosen, suggested);
    const type = subtype ? InteractType.LOCATION_CHANGED : InteractType.LOCATION_UNCHANGED;
    this.interact(type, subtype, env, { isPopulatedLocation }, ID.SUBMIT_CLICKED);
  }

  captured(env: string, isAutoPopulated: boolean, isEdited: boolean): void {
    this.interact(InteractType.TOUCH, InteractSubtype.LOCATION_CAPTURED, env, { isAutoPopulated, isEdited });
  }

  back(env: string, isNavBack: boolean): void {
    this.telemetry.generateBackClickedTelemetry(DISTRICT_MAPPING, env, isNavBack);
  }

  private interact(type: string, subtype: string, env: string, values: Record<string, boolean>, id?: string): void {
    this.telemetry.generateInteractTelemetry(
      type,
      subtype,
      env,
      DISTRICT_MAPPING,
      undefined,
      values,
      undefined,
      LOCATION_CAPTURE,
      id,
    );
  }
}

export function changeOf(chosen: Place, suggested: Place): string {
  const isStateChanged = chosen.state !== suggested.state;
  const isDistrictChanged = chosen.district !== suggested.district;
  if (isStateChanged && isDistrictChanged) return InteractSubtype.STATE_DIST_CHANGED;
  if (isStateChanged) return InteractSubtype.STATE_CHANGED;
  return isDistrictChanged ? InteractSubtype.DIST_CHANGED : '';
}

export const environmentOf = (source?: string): string =>
  source === PageId.GUEST_PROFILE ? Environment.USER : Environment.ONBOARDING;
