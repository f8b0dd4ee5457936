/*
 * Puts questions about users to the platform and hands back the useful part of each answer.
 * Requests in a user's name are built by `asUser`, which asks for the session token; tenants and
 * places do without it. Calls that end in yes or no share `confirm`. User records and places go
 * through the cached item store, which gets a reader for the server and, for places, one for
 * shipped files, and decides itself which to run. The fields last asked of a user are kept in the
 * preferences.
 */
import { firstValueFrom } from 'rxjs';
import { appRequest, askForRecord, askForResult, askPlatform } from '../api/ask-platform';
import { type ApiService, HttpRequestType, Request } from '../api/types';
import { leaveLoginSite } from '../auth/login-site';
import type { AuthService } from '../auth/types';
import type { SdkConfig } from '../config';
import type { FileService } from '../file/types';
import type { SharedPreferences } from '../preferences/types';
import type { CachedItemStore } from '../store/types';
import { FilePathUtil } from '../util/paths';
import { readUser } from './read-user';
import {
  type AcceptTermsConditionRequest,
  type Location,
  type LocationSearchCriteria,
  type MergeServerProfilesRequest,
  NoActiveSessionError,
  type OtpRequest,
  type ServerProfile,
  type ServerProfileDetailsRequest,
  type TenantInfo,
  type TenantInfoRequest,
  type UpdateServerProfileInfoRequest,
  type UserFeedEntry,
  type UserMigrateRequest,
  type UserMigrateResponse,
} from './types';

/**
 * Serves as both the item key and the time key of user records, so a change would leave the copies
 * already stored on a device unfound.
 */
const USER_PROFILE_DETAILS_KEY_PREFIX = 'userProfileDetails';
const PROFILE_FIELDS_KEY = 'user_profile_fields';
const LOCATION_LOCAL_KEY = 'location-';
const MERGE_SERVER_PROFILES_PATH = '/api/user/v1/account/merge';
/**
 * One day, 86,400,000 milliseconds. Only the search for places passes it; user records name no
 * time of their own.
 */
const LOCATION_TTL = 24 * 60 * 60 * 1000;

/** The platform's services about users: their records, one-time passwords, tenants and places. */
export class UserRequests {
  private readonly config: SdkConfig['profileServiceConfig'];

  constructor(
    private readonly sdkConfig: SdkConfig,
    private readonly api: ApiService,
    private readonly cachedItems: CachedItemStore,
    private readonly files: FileService,
    private readonly auth: AuthService,
    private readonly preferences: SharedPreferences,
  ) {
    this.config = sdkConfig.profileServiceConfig;
  }

  async getTenantInfo({ slug }: TenantInfoRequest): Promise<TenantInfo> {
    const path = `${this.config.tenantApiPath}/info/${encodeURIComponent(slug)}`;
    const request = new Request.Builder().withType(HttpRequestType.GET).withPath(path).build();
    return askForResult(this.api, request);
  }

  updateServerProfile(request: UpdateServerProfileInfoRequest) {
    const path = `${this.config.profileApiPath}/update`;
    const patch = this.asUser(HttpRequestType.PATCH, path).withBody({ request }).build();
    return askForResult<Record<string, unknown>>(this.api, patch);
  }

  /**
   * Asks the store for the record under the user's id and passes it through `readUser` on the way
   * out. The store holds the record as the platform sent it, so a stored and a fresh one get the
   * same treatment.
   */
  async getServerProfilesDetails({
    userId,
    requiredFields,
    from,
  }: ServerProfileDetailsRequest): Promise<ServerProfile> {
    // Settled before the store is asked, so that `read`, whenever the store runs it, uses the
    // fields that held for this call.
    const fields = await this.fieldsFor(requiredFields);
    const path = `${this.config.profileApiPath_V2}/read/${encodeURIComponent(userId)}`;
    const read = async () => {
      const request = this.asUser(HttpRequestType.GET, path).withParameters({ fields });
      return askForRecord<ServerProfile>(this.api, request.build(), 'response');
    };
    const record = await this.cachedItems.getFrom(from, {
      id: userId,
      itemKey: USER_PROFILE_DETAILS_KEY_PREFIX,
      timeKey: USER_PROFILE_DETAILS_KEY_PREFIX,
      fromServer: read,
    });
    return readUser(record);
  }

  /** One stored record serves all callers: who needs no field in particular asks for those that were needed last. */
  private async fieldsFor(requiredFields: string[]): Promise<string> {
    const last = (await firstValueFrom(this.preferences.getString(PROFILE_FIELDS_KEY))) ?? '';
    // An empty list joins to an empty text and gives way to `last`: `[]` after `['organisations',
    // 'locations']` yields "organisations,locations". A list with names replaces the earlier one
    // and is not added to it.
    const fields = requiredFields.join(',') || last;
    if (fields !== last) {
      // A failed write is let go: the stored list matters to later calls, while this one has its
      // fields already.
      await firstValueFrom(this.preferences.putString(PROFILE_FIELDS_KEY, fields)).catch(() => undefined);
    }
    return fields;
  }

  acceptTermsAndConditions(request: AcceptTermsConditionRequest): Promise<boolean> {
    return this.confirm(`${this.config.profileApiPath}/tnc/accept`, request);
  }

  /**
   * Both parts are encoded because a key may hold characters with a meaning in a path: `a/b`
   * becomes `a%2Fb`. An error from the platform, as for an address that nobody uses, is passed on
   * to the caller.
   */
  isProfileAlreadyInUse({ type, key }: OtpRequest) {
    const path = `${this.config.profileApiPath}/get/${encodeURIComponent(type)}/${encodeURIComponent(key)}`;
    const request = this.asUser(HttpRequestType.GET, path).build();
    return askForResult<{ response?: { id?: string } }>(this.api, request);
  }

  generateOTP(request: OtpRequest): Promise<boolean> {
    return this.confirm(`${this.config.otpApiPath}/generate`, request);
  }

  /**
   * Picks the three fields by name, so a `userId` in the request stays behind; `generateOTP` sends
   * its request whole.
   */
  verifyOTP({ key, type, otp }: OtpRequest): Promise<boolean> {
    return this.confirm(`${this.config.otpApiPath}/verify`, { key, type, otp });
  }

  searchLocation(criteria: LocationSearchCriteria): Promise<Location[]> {
    const { type, parentId } = criteria.filters;
    const read = async () => {
      const path = `${this.config.searchLocationApiPath}/location/search`;
      // Built with `appRequest` and not `asUser`, since places are needed before anybody has
      // signed in.
      const request = appRequest(HttpRequestType.POST, path).withBody({ request: criteria }).build();
      return placesIn(await askForResult(this.api, request));
    };
    // Files join type and parent with a hyphen, stored items with an underscore: the districts of
    // `suryagarh` are `district-suryagarh` in the assets and `district_suryagarh` in the cache.
    // Without a parent both are the bare type, such as `state`. Changing one form loses the
    // shipped files, changing the other the stored lists.
    const shippedFile = parentId ? `${type}-${parentId}` : type;
    return this.cachedItems.getFrom(criteria.from, {
      id: parentId ? `${type}_${parentId}` : type,
      itemKey: LOCATION_LOCAL_KEY,
      fromServer: read,
      // A shipped file has the same `result` around its places as an answer of the server, so
      // `placesIn` reads both. A file that is missing or unreadable rejects, and the store has to
      // deal with it.
      fromFile: async () => {
        const path = `${FilePathUtil.ASSETS_PATH}${this.config.locationDirPath}/${shippedFile}.json`;
        return placesIn(JSON.parse(await this.files.readFileFromAssets(path)).result);
      },
      timeToLive: LOCATION_TTL,
    });
  }

  async getUserFeed(): Promise<UserFeedEntry[]> {
    const session = await firstValueFrom(this.auth.getSession());
    // Without a session there is no id for the path, so this ends before any request.
    if (!session) throw new NoActiveSessionError('No Active Session Found');
    const path = `${this.config.profileApiPath}/feed/${encodeURIComponent(session.userToken)}`;
    const request = this.asUser(HttpRequestType.GET, path).build();
    type Answer = { response?: { userFeed?: UserFeedEntry[] } };
    // An answer without `response` or without `userFeed` means an empty feed and not an error.
    return (await askForResult<Answer>(this.api, request)).response?.userFeed ?? [];
  }

  userMigrate(request: UserMigrateRequest): Promise<UserMigrateResponse> {
    const path = `${this.config.profileApiPath}/migrate`;
    return askPlatform(this.api, this.asUser(HttpRequestType.POST, path).withBody({ request }).build());
  }

  /**
   * Both accounts have to be present in one request: the one that stays through its session token,
   * the one that goes through its own access token in a header.
   */
  async mergeServerProfiles({ from, to }: MergeServerProfilesRequest): Promise<undefined> {
    // The session is that of the account that stays: it may have run out while the other one signed in.
    const request = this.asUser(HttpRequestType.PATCH, MERGE_SERVER_PROFILES_PATH)
      .withHeaders({ 'x-source-user-token': from.accessToken })
      .withBody({ request: { fromAccountId: from.userId, toAccountId: to.userId } })
      .build();
    // The `await` keeps the sign-out from starting before the merge has ended. `finally` runs it
    // after a failure too, and the error still reaches the caller.
    try {
      await askPlatform(this.api, request);
    } finally {
      // The sign-in page keeps a session of its own, which would sign the merged account in again.
      const { user_authentication } = this.sdkConfig.apiConfig;
      leaveLoginSite(user_authentication.mergeUserHost, user_authentication, from.idToken);
    }
    return undefined;
  }

  /** Posts a request that the server answers with a plain yes; anything else is a no. */
  private async confirm(path: string, request: object): Promise<boolean> {
    const post = this.asUser(HttpRequestType.POST, path).withBody({ request }).build();
    // Only the exact text counts: "FAILED" or a missing `response` gives `false`. A request that
    // fails rejects instead, so callers have to tell a no from an error.
    return (await askForResult<{ response: string }>(this.api, post)).response === 'SUCCESS';
  }

  private asUser(type: HttpRequestType, path: string) {
    return appRequest(type, path).withSessionToken(true);
  }
}

/** A state without districts may come without their list. */
function placesIn({ response }: { response?: Location[] | null }): Location[] {
  // A missing or `null` list passes as empty. Anything else that is not an array throws inside the
  // reader, before the store has been given something to keep.
  if (!Array.isArray(response ?? [])) throw new Error('The answer holds no list of places');
  return response ?? [];
}
