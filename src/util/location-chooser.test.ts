/*
 * Runs the chooser against a faked `searchLocation`, to see what its signals hold when answers
 * overlap or fail. `defer` begins the search only on subscribing, so each choice makes its own
 * promise.
 */
import type { Location, LocationSearchCriteria } from '@sdk';
import { defer } from 'rxjs';
import { expect, it } from 'vitest';
import { LocationChooser } from './location-chooser';

const place = (type: string, name: string): Location => ({ id: name, type, name });
const [north, south] = [place('state', 'North'), place('state', 'South')];

it('shows the districts of the latest state, and none while they are on their way', async () => {
  // Gives the test the say over when North's districts arrive; South's come at once.
  let answerLate: (districts: Location[]) => void = () => {};
  const slow = new Promise<Location[]>((resolve) => (answerLate = resolve));
  const search = ({ filters: { parentId } }: LocationSearchCriteria) =>
    parentId === 'North' ? slow : Promise.resolve([place('district', `${parentId} Town`)]);
  const chooser = new LocationChooser({ searchLocation: (request) => defer(() => search(request)) });
  await chooser.chooseState(south);
  chooser.district.set(chooser.districtList()[0]);

  // Not awaited: the old district and list are emptied before the search is waited for, so both
  // checks below hold at once.
  const first = chooser.chooseState(north);
  expect(chooser.district()).toBeUndefined();
  expect(chooser.districtList()).toEqual([]);
  await chooser.chooseState(south);
  // North's answer comes when South is the state again, so it is dropped and `first` still
  // resolves.
  answerLate([place('district', 'Late')]);
  await first;
  expect(chooser.districtList()).toEqual([place('district', 'South Town')]);
});

it('takes a state back whose districts can not be had', async () => {
  const chooser = new LocationChooser({ searchLocation: () => defer(() => Promise.reject(new Error('offline'))) });
  await expect(chooser.chooseState(north)).rejects.toThrow('offline');
  expect(chooser.state()).toBeUndefined();
});
