import { computed, signal } from '@angular/core';
import { CachedItemRequestSourceFrom, type Location, type ProfileService } from '@sdk';
import { Location as LocationType } from '@src/app/constants';
import { firstValueFrom } from 'rxjs';

/** A state, then one of its districts. The latest state wins; districts that come too late are dropped. */
export class LocationChooser {
  readonly stateList = signal<readonly Location[]>([]);
  readonly districtList = signal<readonly Location[]>([]);
  readonly state = signal<Location | undefined>(undefined);
  readonly district = signal<Location | undefined>(undefined);

  // The same, as selects take it.
  readonly stateChoices = computed(() => this.stateList().map(asChoice));
  readonly districtChoices = computed(() => this.districtList().map(asChoice));
  readonly stateIds = computed(() => idsOf(this.state()));
  readonly districtIds = computed(() => idsOf(this.district()));

  constructor(private readonly profiles: Pick<ProfileService, 'searchLocation'>) {}

  /** Fails when there are none. */
  async loadStates(): Promise<void> {
    this.stateList.set(await this.search({ type: LocationType.TYPE_STATE }));
    if (!this.stateList().length) throw new Error('The platform knows no states');
  }

  /** When the districts can't be had, it fails and the choice is undone, so that it can be made again. */
  async chooseState(state?: Location): Promise<void> {
    this.state.set(state);
    this.district.set(undefined);
    this.districtList.set([]);
    if (!state) return;
    try {
      const districts = await this.search({ type: LocationType.TYPE_DISTRICT, parentId: state.id });
      if (this.state() === state) this.districtList.set(districts);
    } catch (error) {
      if (this.state() !== state) return;
      this.state.set(undefined);
      throw error;
    }
  }

  chooseDistrict(id?: string): void {
    this.district.set(this.districtList().find((each) => each.id === id));
  }

  private search(filters: { type: 'state' | 'district'; parentId?: string }): Promise<Location[]> {
    return firstValueFrom(this.profiles.searchLocation({ from: CachedItemRequestSourceFrom.SERVER, filters }));
  }
}

const asChoice = ({ id, name }: Location) => ({ code: id, name });
const idsOf = (location?: Location) => (location ? [location.id] : []);
