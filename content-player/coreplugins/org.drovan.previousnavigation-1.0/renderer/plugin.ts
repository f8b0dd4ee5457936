import { lessonApi } from '../../../player/lesson-api';
import { Plugin } from '../../../player/plugin';
import { followNavigation } from '../../navigation/navigation-button';

/** Dimmed where a lesson has nothing to go back to. */
export default class PreviousNavigation extends Plugin {
  override initialize(): void {
    followNavigation('previous', () => {
      const canGoBack = lessonApi.getStageParam('previous') || lessonApi.getCurrentController()?.hasPrevious();
      return canGoBack ? 'enable' : 'disable';
    });
  }
}
