/*
 * Makes the shared navigation code follow the "next" direction on initialization.
 */
import { Plugin } from '../../../player/plugin';
import { followNavigation } from '../../navigation/navigation-button';

export default class NextNavigation extends Plugin {
  override initialize(): void {
    followNavigation('next');
  }
}
