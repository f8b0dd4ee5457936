/** The feature and the task that some screens attach to their telemetry. */
const feature = (id: string, task: string) => [
  { id, type: 'Feature' },
  { id: task, type: 'Task' },
];

/**
 * Built once on load, so users of an entry share one array and mustn't change it.
 * `LOCATION_CAPTURE` holds two records: 'user:location_capture' of type 'Feature', then its task.
 * Download entries share their task, so only the feature tells them apart.
 */
export const featureIdMap = {
  downloadManager: {
    DOWNLOADS_DELETE: feature('download_manager:downloads:delete', 'QV-3800'),
    DOWNLOADS_SORT: feature('download_manager:downloads:sort', 'QV-3800'),
    ACTIVE_DOWNLOADS_CANCEL: feature('download_manager:active_downloads:cancel', 'QV-3800'),
    STORAGE_SETTINGS_TRANSFER: feature('download_manager:storage_settings:transfer', 'QV-3800'),
  },
  searchHistory: {
    SEARCH_HISTORY_QUERY_FROM_HISTORY: feature('search_history:query_from_history', 'QV-13533'),
  },
  location: {
    LOCATION_CAPTURE: feature('user:location_capture', 'QV-14682'),
  },
  userVerification: {
    EXTERNAL_USER_VERIFICATION: feature('user:state:externalId', 'QV-14690'),
  },
};
