import type { PlayerUserRequest } from '@platform/player/types';
import { callApp } from './app-window';

/** The app's actions as operations. Each answers what the app answers. */
const actions = {
  getCurrentUser: () => callApp('getCurrentUser'),
  getAllUserProfile: (profileRequest?: PlayerUserRequest) => callApp('getAllUserProfile', profileRequest),
  setUser: (userId: string) => callApp('setUser', userId),
  getContent: (contentId: string) => callApp('getContent', contentId),
  getRelevantContent: (request: string) => callApp('getRelevantContent', request),
  getRelatedContent: () => callApp('getRelatedContent'),
  getContentList: (filter: object) => callApp('getContentList', filter),
  sendFeedback: (feedback: object) => callApp('sendFeedback', feedback),
  endPelmaCanvas: () => callApp('endPelmaCanvas'),
  endContent: () => callApp('endContent'),
  launchContent: () => callApp('launchContent'),
  showExitConfirmPopup: () => callApp('showExitConfirmPopup'),
  /** Batches are for a browser: the app has got each event already. */
  sendTelemetry: (data: object): Promise<unknown> => Promise.resolve(data),
};

/** A page that hosts the player in another way brings its own. */
export const pelmaservice = (window as { pelmaservice?: typeof actions }).pelmaservice ?? actions;
