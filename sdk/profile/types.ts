import type { Observable } from 'rxjs';
import { SdkError } from '../errors';
import type { CachedItemRequestSourceFrom } from '../store/types';
import { generateUniqueId } from '../util/unique-id';

export enum ProfileType {
  STUDENT = 'student',
  TEACHER = 'teacher',
  OTHER = 'other',
}

export enum ProfileSource {
  SERVER = 'server',
  LOCAL = 'local',
}

/** One user of this device: a local guest, or the local copy of a signed-in user. */
export interface Profile {
  uid: string;
  handle: string;
  /** Milliseconds; set on creation. */
  createdAt?: number;
  profileType: ProfileType;
  source: ProfileSource;
  /** Framework category codes; none contains a comma. */
  board?: string[];
  medium?: string[];
  grade?: string[];
  subject?: string[];
  syllabus?: string[];
  /** Names of the grades by their codes; "" where none was stored. */
  gradeValue?: Record<string, string> | '';
  /** Server profiles only; never stored with the profile. */
  serverProfile?: ServerProfile;
}

/** What `createProfile` needs: a local profile gets its `uid` there. */
export type NewProfile = Omit<Profile, 'uid'> & { uid?: string };

/** The platform's own record of a user. It carries more than is named here. */
export interface ServerProfile {
  id: string;
  userId?: string;
  firstName?: string;
  lastName?: string;
  userName?: string;
  avatar?: string;
  phone?: string;
  email?: string;
  recoveryEmail?: string;
  recoveryPhone?: string;
  stateValidated?: boolean;
  promptTnC?: boolean;
  tncLatestVersion?: string;
  tncLatestVersionUrl?: string;
  rootOrgId?: string;
  rootOrgName?: string;
  rootOrg?: { hashTagId: string; slug?: string; orgName?: string; rootOrgId?: string };
  organisations?: {
    organisationId: string;
    orgName?: string;
    orgjoindate?: string;
    roles?: string[];
    locations?: { type: string; name: string }[];
  }[];
  roleList?: { id: string; name: string }[];
  userLocations?: Location[];
  framework?: { id?: string[]; board?: string[]; medium?: string[]; gradeLevel?: string[]; subject?: string[] };
  badgeAssertions?: { badgeClassImage: string }[];
  [field: string]: unknown;
}

/** One stretch of use by one profile. Every start of the app begins a new one. */
export class ProfileSession {
  readonly sid: string = generateUniqueId();
  readonly createdTime: number = Date.now();
  constructor(readonly uid: string) {}
}

export enum ContentAccessStatus {
  NOT_PLAYED = 0,
  PLAYED = 1,
}

export interface ContentAccess {
  status: ContentAccessStatus;
  contentId: string;
  contentType: string;
  contentLearnerState?: { learnerState: unknown };
}

export interface GetAllProfileRequest {
  local?: boolean;
  server?: boolean;
  groupId?: string;
  /** Leaves out those who came in a file. Heeded without a group. */
  isMadeHere?: boolean;
}
export interface ContentAccessFilterCriteria {
  uid?: string;
  contentId?: string;
}
export interface ProfileExportRequest {
  userIds: string[];
  groupIds?: string[];
  /** Folder URL that ends in "/". */
  destinationFolder: string;
}
export interface ProfileExportResponse {
  exportedFilePath: string;
}
export interface ProfileImportRequest {
  sourceFilePath: string;
}
export interface ProfileImportResponse {
  imported: number;
  failed: number;
}
/** What the import of a file of users would do. */
export interface ProfileImportPreview {
  /** The names of the users of this device who would get other results in the place of theirs. */
  changed: string[];
  /** Whether the file has anything that this device lacks. */
  hasNews: boolean;
}
export interface MergeServerProfilesRequest {
  /** The `idToken` ends the session that the login site keeps of this account. */
  from: { userId: string; accessToken: string; idToken?: string };
  /** The signed-in account, which stays. */
  to: { userId: string };
}

export interface TenantInfoRequest {
  slug: string;
}
export interface TenantInfo {
  logo?: string;
  appLogo?: string;
  [field: string]: unknown;
}
/** `userId` and the fields to change, sent as they are. */
export interface UpdateServerProfileInfoRequest {
  userId: string;
  [field: string]: unknown;
}
export interface ServerProfileDetailsRequest {
  userId: string;
  requiredFields: string[];
  /** Default: the cache first. */
  from?: CachedItemRequestSourceFrom;
}
export interface AcceptTermsConditionRequest {
  version: string;
}
export interface OtpRequest {
  /** The phone number or e-mail address. */
  key: string;
  type: 'phone' | 'email';
  otp?: string;
  userId?: string;
}
export interface LocationSearchCriteria {
  from?: CachedItemRequestSourceFrom;
  filters: {
    type: 'state' | 'district';
    /** Id of the state whose districts are wanted. */
    parentId?: string;
  };
}
export interface Location {
  id: string;
  type: string;
  name: string;
  code?: string;
  parentId?: string;
}
export interface UserFeedEntry {
  id: string;
  userId: string;
  category: string;
  data: { prospectChannels?: string[]; [field: string]: unknown };
  [field: string]: unknown;
}
export interface UserMigrateRequest {
  userId: string;
  action: 'accept' | 'reject';
  channel?: string;
  feedId: string;
  /** With "accept": the id that the user typed. */
  userExtId?: string;
}
export interface UserMigrateResponse {
  responseCode?: string;
  [field: string]: unknown;
}

export interface ProfileService {
  /** Leaves the app with an active profile session, whatever was stored. */
  preInit(): Promise<void>;
  /**
   * Stores a new profile and emits it with its `createdAt`. A local one always gets a new `uid`; a server profile that
   * the device knows already is updated. Fails with `InvalidProfileError` before anything is written.
   */
  createProfile(profile: NewProfile, profileSource?: ProfileSource): Observable<Profile>;
  /** Fails with `NoProfileFoundError` for an unknown `uid`. */
  updateProfile(profile: Profile): Observable<Profile>;
  /** Removes the profile alone: its group memberships, records and session stay. */
  deleteProfile(uid: string): Observable<undefined>;
  /** All profiles without a request; with one and no flag the server profiles, or all members of `groupId`. */
  getAllProfiles(request?: GetAllProfileRequest): Observable<Profile[]>;
  /** Fails with `NoActiveSessionError`. */
  getActiveProfileSession(): Observable<ProfileSession>;
  /** The active profile; that of a signed-in user comes with its `serverProfile` and the name kept there. */
  getActiveSessionProfile(request: Pick<ServerProfileDetailsRequest, 'requiredFields'>): Observable<Profile>;
  /** Ends the running session and starts one for this profile, in its channel. */
  setActiveSessionForProfile(uid: string): Observable<boolean>;
  /** Notes that the active profile opened a content. */
  addContentAccess(access: ContentAccess): Observable<boolean>;
  getAllContentAccess(criteria: ContentAccessFilterCriteria): Observable<ContentAccess[]>;
  /** Writes the file by which users and groups move to another device; without `groupIds` all groups go along. */
  exportProfile(request: ProfileExportRequest): Observable<ProfileExportResponse>;
  /** Adds the users and groups of such a file; those that the device has already count as failed. */
  importProfile(request: ProfileImportRequest): Observable<ProfileImportResponse>;
  /** Changes nothing, and fails for the same files as the import. */
  previewImport(request: ProfileImportRequest): Observable<ProfileImportPreview>;
  /** Moves one account's data into another, then signs the first out of the sign-in service. */
  mergeServerProfiles(request: MergeServerProfilesRequest): Observable<undefined>;
  /** Whether the active channel is the platform's default one. */
  isDefaultChannelProfile(): Observable<boolean>;

  /** Emits the server's `result`; its `response` is "SUCCESS". */
  updateServerProfile(
    request: UpdateServerProfileInfoRequest,
  ): Observable<{ response?: string; [field: string]: unknown }>;
  getTenantInfo(request: TenantInfoRequest): Observable<TenantInfo>;
  getServerProfilesDetails(request: ServerProfileDetailsRequest): Observable<ServerProfile>;
  acceptTermsAndConditions(request: AcceptTermsConditionRequest): Observable<boolean>;
  /** Emits the server's `result`; its `response` names the user who has the number or address. */
  isProfileAlreadyInUse(request: OtpRequest): Observable<{ response?: { id?: string }; [field: string]: unknown }>;
  generateOTP(request: OtpRequest): Observable<boolean>;
  verifyOTP(request: OtpRequest): Observable<boolean>;
  searchLocation(request: LocationSearchCriteria): Observable<Location[]>;
  /** Fails with `NoActiveSessionError` when nobody is signed in. */
  getUserFeed(): Observable<UserFeedEntry[]>;
  userMigrate(request: UserMigrateRequest): Observable<UserMigrateResponse>;
}

export class NoActiveSessionError extends SdkError {
  constructor(message = 'No active session available') {
    super(message, 'NO_ACTIVE_SESSION');
  }
}
export class NoProfileFoundError extends SdkError {
  constructor(message: string) {
    super(message, 'NO_PROFILE_FOUND');
  }
}
export class ProfileImportError extends SdkError {
  constructor(message = 'The file holds no users') {
    super(message, 'IMPORT_FAILED');
  }
}
export class InvalidProfileError extends SdkError {
  constructor(field: 'source' | 'serverProfile' | 'uid', value: unknown) {
    super(`Invalid value supplied for field '${field}': ${value}`, 'INVALID_PROFILE_ERROR');
  }
}
