/*
 * Keeps the profiles of this device in the database and the one active session as JSON in the
 * preferences. A start goes on with the stored session or makes a guest, so that a session is
 * there before other work asks for one. Activating a profile ends the old session, enters the
 * profile's channel, stores the new session and only then reports its start, because events are
 * recorded under the session found in the preferences. The session is read anew whenever it is
 * needed and never held in a field. Methods that return an Observable do their work inside defer:
 * it begins on subscription, runs again for a further one, and its failures arrive as errors of
 * the Observable.
 */
import { forgetStorage } from '@platform/content-origin/kept-storage';
import { defer, firstValueFrom, type Observable } from 'rxjs';
import type { SdkConfig } from '../config';
import type { DbService, Row } from '../db/types';
import type { FrameworkService } from '../framework/types';
import { ProfileKeys } from '../preference-keys';
import type { SharedPreferences } from '../preferences/types';
import { recordEvent } from '../telemetry/record-event';
import { Actor, AuditState, ObjectType, type SdkTelemetryService } from '../telemetry/types';
import { logFailure } from '../util/log-failure';
import { parseRecord } from '../util/parse-record';
import { generateUniqueId } from '../util/unique-id';
import { ContentAccessLog } from './content-access-log';
import { FROM_FILE, IS_MADE_HERE } from './from-file';
import { fullName } from './full-name';
import { ObjectUtil } from './object-util';
import type { ProfileArchiveExport } from './profile-archive-export';
import type { ProfileArchiveImport } from './profile-archive-import';
import { ProfileMapper } from './profile-mapper';
import {
  type AcceptTermsConditionRequest,
  type ContentAccess,
  type ContentAccessFilterCriteria,
  type GetAllProfileRequest,
  InvalidProfileError,
  type LocationSearchCriteria,
  type MergeServerProfilesRequest,
  type NewProfile,
  NoActiveSessionError,
  NoProfileFoundError,
  type OtpRequest,
  type Profile,
  type ProfileExportRequest,
  type ProfileImportRequest,
  type ProfileService,
  ProfileSession,
  ProfileSource,
  ProfileType,
  type ServerProfileDetailsRequest,
  type TenantInfoRequest,
  type UpdateServerProfileInfoRequest,
  type UserMigrateRequest,
} from './types';
import type { UserRequests } from './user-requests';

/** Hold what only the user herself finds again. Her results are the class's, too. */
const OWN_TABLES = ['content_marker', 'feedback', 'search_history'];
/**
 * Shared by the start and the end of a session, so that both events bear the same type and env.
 */
const SESSION_EVENT = { type: 'session', env: 'sdk' };

export class ProfileServiceImpl implements ProfileService {
  private readonly contentAccess: ContentAccessLog;

  constructor(
    private readonly config: SdkConfig,
    private readonly db: DbService,
    private readonly preferences: SharedPreferences,
    private readonly frameworks: FrameworkService,
    private readonly users: UserRequests,
    /** Got when it is used: telemetry needs the active session from here. */
    private readonly telemetry: () => SdkTelemetryService,
    private readonly archiveExport: Pick<ProfileArchiveExport, 'run'>,
    private readonly archiveImport: Pick<ProfileArchiveImport, 'run' | 'preview'>,
  ) {
    this.contentAccess = new ContentAccessLog(db);
  }

  /**
   * Resolves once a session with an existing profile is active. A session that cannot be read, or
   * whose profile is gone, leads to a new guest teacher.
   */
  async preInit(): Promise<void> {
    const session = await this.readSession();
    if (session && (await this.readProfile(session.uid))) {
      // Activated again although it is already the stored one: a start of the app closes the
      // previous session with its duration and opens a new one for the same user.
      await this.activate(session.uid);
      return;
    }
    // True only if a session was stored while the table holds no profile at all. A new device has
    // no session, and after the deletion of one profile among several the others remain. It has to
    // be found out before the guest is inserted, since the table is not empty after that.
    const isLost = session && !(await this.db.read({ table: 'profiles', limit: '1' })).length;
    if (isLost) await firstValueFrom(this.preferences.putString(ProfileKeys.KEY_PROFILES_LOST, 'true'));
    const guest = await this.insert({
      uid: generateUniqueId(),
      handle: '',
      profileType: ProfileType.TEACHER,
      source: ProfileSource.LOCAL,
    });
    // If an old session could still be read, its end is recorded in here, before the guest's
    // session takes its place.
    await this.activate(guest.uid);
    // Events need an active session, so this one waits for the guest's own.
    this.auditCreation(guest);
  }

  //#region Profiles
  createProfile(profile: NewProfile, profileSource = ProfileSource.LOCAL): Observable<Profile> {
    return defer(async () => {
      // Comes first, so that a refused profile leaves no row and no event behind.
      rejectInvalid(profile, profileSource);
      // A local profile gets a fresh id even if the caller brought one. A server profile keeps its
      // own, which rejectInvalid has made sure is there.
      const uid = profileSource === ProfileSource.LOCAL ? generateUniqueId() : profile.uid!;
      const known = profileSource === ProfileSource.SERVER && (await this.readProfile(uid));
      // The later spread wins: a stored board ['state'] stays if the new profile has no board key,
      // while handle 'asha' gives way to 'Asha'. A key that is present but undefined would still
      // overwrite the stored value. The time of creation is set last, so that it stays that of the
      // first sign-in.
      if (known) {
        // Signed in here before: what was chosen on this device stays where the caller brings nothing new.
        const updated = { ...known, ...profile, uid, createdAt: known.createdAt };
        await this.replace(known, updated);
        return updated;
      }
      const created = await this.insert({ ...profile, uid });
      this.auditCreation(created);
      return created;
    });
  }

  updateProfile(profile: Profile): Observable<Profile> {
    return defer(async () => {
      // Reading the stored profile first refuses an unknown uid and gives replace something to
      // compare with. Unlike a repeated sign-in, nothing is merged here: a list that the caller
      // leaves out is stored as empty.
      await this.replace(await this.requireProfile(profile.uid), profile);
      return profile;
    });
  }

  deleteProfile(uid: string): Observable<undefined> {
    return defer(async () => {
      // Read before the rows go, because the audit event below still needs the profile's type.
      const profile = await this.requireProfile(uid);
      // Done before the rows are deleted: if it fails, the profile is still there and the deletion
      // can be asked for again.
      await forgetStorage(({ user }) => user === uid);
      // One transaction for all the tables, so that a failure halfway does not leave a profile
      // stripped of only some of its rows.
      await this.db.transaction(async (tx) => {
        for (const table of ['profiles', ...OWN_TABLES]) {
          await tx.delete({ table, selection: 'uid = ?', selectionArgs: [uid] });
        }
        // This row is found by a key that ends in the uid, not by a uid column, so the loop above
        // can't cover it.
        await tx.delete({ table: 'no_sql', selection: 'key = ?', selectionArgs: [`${FROM_FILE}${uid}`] });
      });
      // Recorded only once the transaction is through. The stored session is left alone even if it
      // names this profile; the next preInit finds the profile gone and makes a guest.
      this.audit(AuditState.AUDIT_DELETED, profile);
      return undefined;
    });
  }

  getAllProfiles(request?: GetAllProfileRequest): Observable<Profile[]> {
    // fromRow is handed over without its object, which works only as long as it does not use
    // `this`.
    return defer(async () => (await this.readProfileRows(request)).map(ProfileMapper.fromRow));
  }

  private readProfileRows(request?: GetAllProfileRequest): Promise<Row[]> {
    // No request at all means all profiles; an empty request does not, as the next line shows.
    if (!request) return this.db.read({ table: 'profiles' });
    // Anything but a truthy `local` counts as server: {} lists the server profiles, and { local:
    // true, server: true } lists the local ones.
    const source = request.local ? ProfileSource.LOCAL : ProfileSource.SERVER;
    if (!request.groupId) {
      // isMadeHere narrows only this list; for a group it has no effect.
      const selection = request.isMadeHere ? `source = ? AND ${IS_MADE_HERE}` : 'source = ?';
      return this.db.read({ table: 'profiles', selection, selectionArgs: [source] });
    }

    // The join drops members whose profile no longer exists, though their row in group_profile is
    // still there.
    const members = 'SELECT profiles.* FROM profiles JOIN group_profile USING (uid) WHERE gid = ?';
    const asAdded = 'ORDER BY group_profile._id';
    // Within a group the source matters only if one was asked for; with neither flag all its
    // members are listed. The arguments must stand in the order of the question marks: the group
    // first, then the source.
    return request.local || request.server
      ? this.db.execute(`${members} AND source = ? ${asAdded}`, false, [request.groupId, source])
      : this.db.execute(`${members} ${asAdded}`, false, [request.groupId]);
  }

  private async readProfile(uid: string): Promise<Profile | undefined> {
    const [row] = await this.db.read({ table: 'profiles', selection: 'uid = ?', selectionArgs: [uid], limit: '1' });
    return row && ProfileMapper.fromRow(row);
  }

  private async requireProfile(uid: string): Promise<Profile> {
    const profile = await this.readProfile(uid);
    if (!profile) throw new NoProfileFoundError(`No Profile found with ID ${uid}`);
    return profile;
  }

  /**
   * Sets the time of creation itself, over one the caller may have given. The result is the given
   * object and not the stored row, so it still carries what the table does not hold, such as
   * serverProfile.
   */
  private async insert(profile: Profile): Promise<Profile> {
    const created = { ...profile, createdAt: Date.now() };
    // toRow leaves the time of creation out for the sake of updates, so it is added here.
    const modelJson = { ...ProfileMapper.toRow(created), created_at: created.createdAt };
    await this.db.insert({ table: 'profiles', modelJson });
    return created;
  }

  /**
   * Writes the whole row except created_at, then reports which properties differ from the stored
   * profile. Callers pass the profile as it was before the update; read afterwards, it would show
   * no difference.
   */
  private async replace(stored: Profile, profile: Profile): Promise<void> {
    await this.db.update({
      table: 'profiles',
      selection: 'uid = ?',
      selectionArgs: [profile.uid],
      modelJson: ProfileMapper.toRow(profile),
    });
    this.audit(AuditState.AUDIT_UPDATED, profile, ObjectUtil.getPropDiff(profile, stored));
  }
  //#endregion

  //#region The active session
  getActiveProfileSession(): Observable<ProfileSession> {
    return defer(() => this.requireSession());
  }

  getActiveSessionProfile({
    requiredFields,
  }: Pick<ServerProfileDetailsRequest, 'requiredFields'>): Observable<Profile> {
    // A local profile comes from the database alone. For a server profile the platform is asked on
    // each call, and if it can't be reached the call fails; there is no falling back to the stored
    // handle.
    return defer(async () => {
      const { uid } = await this.requireSession();
      const profile = await this.readProfile(uid);
      if (!profile) throw new NoProfileFoundError(`No profile found for profileSession with uid ${uid}`);
      if (profile.source !== ProfileSource.SERVER) return profile;

      const serverProfile = await this.users.getServerProfilesDetails({ userId: uid, requiredFields });
      // The full name replaces the handle in the result only; the row keeps its own.
      return { ...profile, serverProfile, handle: fullName(serverProfile) };
    });
  }

  setActiveSessionForProfile(uid: string): Observable<boolean> {
    return defer(() => this.activate(uid));
  }

  isDefaultChannelProfile(): Observable<boolean> {
    return defer(async () => {
      const defaultChannel = await firstValueFrom(this.frameworks.getDefaultChannelId());
      return defaultChannel === (await firstValueFrom(this.frameworks.getActiveChannelId()));
    });
  }

  /**
   * The order of steps matters, as telemetry takes the user of an event from the stored session.
   */
  private async activate(uid: string): Promise<boolean> {
    // Awaited while the old session is still in the preferences; later, the end would be booked to
    // the new user.
    await this.recordSessionEnd();
    const profile = await this.readProfile(uid);
    if (!profile) throw new NoProfileFoundError('No Profile found');
    await this.enterChannelOf(profile);
    // A new ProfileSession even for the same uid, so that the duration is counted from now.
    const session = JSON.stringify(new ProfileSession(uid));
    // Written after the profile has been found, so an unknown uid leaves the stored session as it
    // was.
    await firstValueFrom(this.preferences.putString(ProfileKeys.KEY_USER_SESSION, session));
    // Not awaited: the session is active whether or not its start has been recorded yet.
    void recordEvent('The start of a session', () => this.telemetry().start(SESSION_EVENT));
    return true;
  }

  private async recordSessionEnd(): Promise<void> {
    const session = await this.readSession();
    if (!session) return;
    // Whole seconds, rounded down: 61,999 ms give 61.
    const duration = Math.floor((Date.now() - session.createdTime) / 1000);
    await recordEvent('The end of a session', () => this.telemetry().end({ ...SESSION_EVENT, duration }));
  }

  private async enterChannelOf({ uid, source }: Profile): Promise<void> {
    // A local profile belongs to no organisation on the platform, so it enters the channel from
    // the configuration.
    if (source !== ProfileSource.SERVER) {
      const { channelId } = this.config.apiConfig.api_authentication;
      await firstValueFrom(this.frameworks.setActiveChannelId(channelId));
      return;
    }
    try {
      const { rootOrg } = await this.users.getServerProfilesDetails({ userId: uid, requiredFields: [] });
      // Without a hashTagId the channel that was active before stays.
      if (rootOrg?.hashTagId) await firstValueFrom(this.frameworks.setActiveChannelId(rootOrg.hashTagId));
    } catch (error) {
      // Logged and not thrown, so that a signed-in user can start the app offline.
      logFailure("The user's channel is unknown: the present one stays active", error, 'warn');
    }
  }

  private async readSession(): Promise<ProfileSession | undefined> {
    // Text that can't be parsed counts as no session, which lets preInit recover with a guest.
    return parseRecord<ProfileSession>(await firstValueFrom(this.preferences.getString(ProfileKeys.KEY_USER_SESSION)));
  }

  private async requireSession(): Promise<ProfileSession> {
    const session = await this.readSession();
    if (!session) throw new NoActiveSessionError();
    return session;
  }
  //#endregion

  addContentAccess(access: ContentAccess): Observable<boolean> {
    // The access is booked to the user of the active session; without one the call fails with
    // NoActiveSessionError. Reading, below, needs no session, as the criteria say whose accesses
    // are meant.
    return defer(async () => this.contentAccess.add((await this.requireSession()).uid, access));
  }

  getAllContentAccess(criteria: ContentAccessFilterCriteria): Observable<ContentAccess[]> {
    return defer(() => this.contentAccess.read(criteria));
  }

  //#region The platform's users
  mergeServerProfiles(request: MergeServerProfilesRequest): Observable<undefined> {
    // From here to userMigrate the request is handed on as it is. Nothing in these methods writes
    // to the profiles table, so a change on the platform does not by itself alter the stored row.
    return defer(() => this.users.mergeServerProfiles(request));
  }
  updateServerProfile(request: UpdateServerProfileInfoRequest) {
    return defer(() => this.users.updateServerProfile(request));
  }
  getTenantInfo(request: TenantInfoRequest) {
    return defer(() => this.users.getTenantInfo(request));
  }
  getServerProfilesDetails(request: ServerProfileDetailsRequest) {
    return defer(() => this.users.getServerProfilesDetails(request));
  }
  acceptTermsAndConditions(request: AcceptTermsConditionRequest) {
    return defer(() => this.users.acceptTermsAndConditions(request));
  }
  isProfileAlreadyInUse(request: OtpRequest) {
    return defer(() => this.users.isProfileAlreadyInUse(request));
  }
  generateOTP(request: OtpRequest) {
    return defer(() => this.users.generateOTP(request));
  }
  verifyOTP(request: OtpRequest) {
    return defer(() => this.users.verifyOTP(request));
  }
  searchLocation(request: LocationSearchCriteria) {
    return defer(() => this.users.searchLocation(request));
  }
  getUserFeed() {
    return defer(() => this.users.getUserFeed());
  }
  userMigrate(request: UserMigrateRequest) {
    return defer(() => this.users.userMigrate(request));
  }
  //#endregion

  exportProfile(request: ProfileExportRequest) {
    return defer(() => this.archiveExport.run(request));
  }
  importProfile(request: ProfileImportRequest) {
    return defer(() => this.archiveImport.run(request));
  }
  previewImport(request: ProfileImportRequest) {
    return defer(() => this.archiveImport.preview(request));
  }

  /**
   * Names only properties with a truthy value: for a new guest, whose handle is '', these are uid,
   * profileType, source and createdAt.
   */
  private auditCreation(profile: Profile): void {
    this.audit(AuditState.AUDIT_CREATED, profile, ObjectUtil.getTruthyProps(profile));
  }

  private audit(currentState: AuditState, profile: Profile, updatedProperties?: string[]): void {
    // Not awaited, so callers get their result without waiting for the event.
    void recordEvent('A change of a profile', async () => {
      const session = await this.readSession();
      // The actor is the user of the active session, who need not be the profile that changed.
      // Without a session the profile itself stands in.
      return this.telemetry().audit({
        env: 'sdk',
        actor: { id: session?.uid ?? profile.uid, type: Actor.TYPE_SYSTEM },
        currentState,
        updatedProperties,
        objId: profile.uid,
        objType: ObjectType.USER,
        correlationData: [{ id: profile.profileType, type: 'UserRole' }],
      });
    });
  }
}

function rejectInvalid({ source, serverProfile, uid }: NewProfile, profileSource: ProfileSource): void {
  // The two must agree, because createProfile chooses the id by profileSource while the row stores
  // the profile's own source.
  if (source !== profileSource) throw new InvalidProfileError('source', source);
  if (profileSource === ProfileSource.LOCAL) {
    // A uid on a local profile is not refused, since createProfile replaces it anyway.
    if (serverProfile) throw new InvalidProfileError('serverProfile', serverProfile);
    return;
  }
  if (!serverProfile) throw new InvalidProfileError('serverProfile', serverProfile);
  // An empty uid is refused like a missing one; it is the key by which a returning user is found.
  if (!uid) throw new InvalidProfileError('uid', uid);
}
