/** Keys of the shared preferences that the SDK's services own. Stored files know them: they never change. */
export const AppInfoKeys = { KEY_FIRST_ACCESS_TIMESTAMP: 'first_access_timestamp' } as const;
/**
 * `as const` keeps the exact text as the type and makes the property readonly for the compiler; at
 * run time the object is not frozen.
 */
export const ApiKeys = { KEY_API_TOKEN: 'api_bearer_token' } as const;
/**
 * The property names matter to the code alone and may be renamed. The texts on the right are what
 * is stored: with another text, a value saved before would no longer be found.
 */
export const AuthKeys = {
  KEY_OAUTH_SESSION: 'oauth_token',
  KEY_SIGN_IN_UNDER_WAY: 'sign_in_under_way',
  KEY_MERGE_UNDER_WAY: 'merge_under_way',
} as const;
export const GroupKeys = { KEY_GROUP_SESSION: 'group_session' } as const;
/**
 * Keys that share one store must differ across all these groups, not just within one. A second
 * "session" elsewhere would overwrite this value.
 */
export const ProfileKeys = {
  KEY_USER_SESSION: 'session',
  /** "true" since all profiles are gone with a damaged database, until the app has dealt with it. */
  KEY_PROFILES_LOST: 'profiles_lost',
} as const;
/**
 * The stored texts follow no common pattern and cannot be derived from the property names, so use
 * the constants and don't build a key by hand.
 */
export const FrameworkKeys = {
  KEY_ACTIVE_CHANNEL_ID: 'channelId',
  KEY_ACTIVE_CHANNEL_ACTIVE_FRAMEWORK_ID: 'quorvelcurrent_framework_id',
} as const;
export const DownloadKeys = { KEY_TO_DOWNLOAD_LIST: 'to_download_list' } as const;
export const ContentKeys = {
  KEY_IS_UPDATE_SIZE_ON_DEVICE_SUCCESSFUL: 'is_update_size_on_device_successful',
  KEY_CONTENT_DELETE_REQUEST_LIST: 'content_delete_request_list',
  KEY_LAST_MODIFIED: 'last_modified',
  UPDATE_CONTENT_STATE: 'update_content_state',
  COURSE_CONTEXT: 'quorvelcontent_context',
  KEY_ENDED_PLAYS: 'ended_plays',
} as const;
export const StorageKeys = {
  KEY_STORAGE_DESTINATION: 'storage_destination',
  KEY_TO_TRANSFER_LIST: 'to_transfer_list',
  KEY_MISSED_FOLDERS: 'missed_content_folders',
  KEY_MISSED_DOWNLOADS: 'missed_content_downloads',
  KEY_LISTED_PARTS: 'listed_content_parts',
} as const;
export const ErrorLogKeys = { KEY_ERROR_LOG_LAST_SYNCED_TIME_STAMP: 'error_log_last_synced_time_stamp' } as const;
export const CodePushKeys = {
  DEPLOYMENT_KEY: 'deployment_key',
  DEFAULT_DEPLOYMENT_KEY: 'default_deployment_key',
  EXPERIMENT_KEY: 'experiment_key',
  EXPERIMENT_APP_VERSION: 'emperiment_app_version',
} as const;
export const DeviceRegisterKeys = { DEVICE_LOCATION: 'device_location_new' } as const;
export const TelemetryKeys = {
  KEY_LAST_SYNCED_TIME_STAMP: 'telemetry_last_synced_time_stamp',
  KEY_AUTO_SYNC_MODE: 'telemetry_auto_sync_mode',
} as const;
/**
 * The text says "assemble" where the constant says "Assembler"; it has to stay so for stored
 * values to be found.
 */
export const PageAssemblerKeys = { KEY_ORGANISATION_ID: 'page_assemble_organisation_id' } as const;
