import { lessonApi } from '../../../player/lesson-api';
import { Plugin } from '../../../player/plugin';
import { followNavigation } from '../../navigation/navigation-button';

/** Dimmed where a lesson has nothing to go back to. */
export default class PreviousNavigation extends Plugin {
  override initialize(): void {
    followNavigation('previous', () => {
      const hasEarlierItem = lessonApi.isItemScene() && lessonApi.getCurrentController()?.hasPrevious();
      return lessonApi.getStageParam('previous') || hasEarlierItem ? 'enable' : 'disable';
    });
  }
}
