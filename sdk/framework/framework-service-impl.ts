/*
 * Supplies channels, frameworks and organisations, and remembers which channel is active. Channels
 * and frameworks go through the cache, with the server or a shipped file behind it; organisations
 * are always searched on the server. The active channel lives in the preferences and is mirrored
 * in a field, which `preInit` has to fill before anyone reads it. A framework asked for without an
 * id is found by way of the system settings and the default channel. Public methods that return
 * observables start their work on subscription.
 */
import { defer, firstValueFrom, type Observable } from 'rxjs';
import { appRequest, askForRecord, askForResult } from '../api/ask-platform';
import { type ApiService, HttpRequestType } from '../api/types';
import type { SdkConfig } from '../config';
import type { FileService } from '../file/types';
import { FrameworkKeys } from '../preference-keys';
import type { SharedPreferences } from '../preferences/types';
import type { SystemSettingsService } from '../settings/types';
import type { CachedItemRequestSourceFrom, CachedItemStore } from '../store/types';
import { FilePathUtil } from '../util/paths';
import { FrameworkMapper } from './framework-mapper';
import {
  type Channel,
  type ChannelDetailsRequest,
  type Framework,
  type FrameworkDetailsRequest,
  type FrameworkService,
  NoActiveChannelFoundError,
  NoFrameworkFoundError,
  type Organization,
  type OrganizationSearchCriteria,
} from './types';

const CHANNEL_LOCAL_KEY = 'channel-';
const FRAMEWORK_LOCAL_KEY = 'framework-';

export class FrameworkServiceImpl implements FrameworkService {
  /**
   * A copy of the stored preference for code that can't wait; undefined until `preInit` or
   * `setActiveChannelId` has run.
   */
  activeChannelId?: string;
  private readonly config: SdkConfig['frameworkServiceConfig'];

  constructor(
    private readonly sdkConfig: SdkConfig,
    private readonly api: ApiService,
    private readonly files: FileService,
    private readonly cachedItems: CachedItemStore,
    private readonly preferences: SharedPreferences,
    private readonly systemSettings: SystemSettingsService,
  ) {
    this.config = sdkConfig.frameworkServiceConfig;
  }

  async preInit(): Promise<void> {
    // A stored channel wins over the configured one, so the user's channel survives a restart. The
    // configured one is stored only when there is none yet.
    const stored = await this.readActiveChannelId();
    if (stored) this.activeChannelId = stored;
    else await this.storeActiveChannelId(this.sdkConfig.apiConfig.api_authentication.channelId);
  }

  getActiveChannelId(): Observable<string> {
    return defer(async () => {
      // Asks the preferences and not the field, so it also works before `preInit`, and fails when
      // nothing was ever stored.
      const channelId = await this.readActiveChannelId();
      if (!channelId) throw new NoActiveChannelFoundError('No Active channel ID set in preferences');
      return channelId;
    });
  }

  setActiveChannelId(channelId: string): Observable<undefined> {
    return defer(() => this.storeActiveChannelId(channelId));
  }

  getDefaultChannelId(): Observable<string> {
    return defer(() => this.readDefaultChannelId());
  }

  getDefaultChannelDetails({ from }: Pick<ChannelDetailsRequest, 'from'> = {}): Observable<Channel> {
    return defer(() => this.readDefaultChannel(from));
  }

  getChannelDetails(request: ChannelDetailsRequest): Observable<Channel> {
    return defer(() => this.readChannel(request));
  }

  getFrameworkDetails(request: FrameworkDetailsRequest): Observable<Framework> {
    return defer(async () => {
      if (request.frameworkId) return this.readFramework(request.frameworkId, request);
      // `from` applies to the framework alone; the default channel is read without it.
      const { identifier, defaultFramework } = await this.readDefaultChannel();
      if (!defaultFramework) throw new NoFrameworkFoundError(`The channel ${identifier} has no default framework`);
      return this.readFramework(defaultFramework, request);
    });
  }

  searchOrganization(criteria: OrganizationSearchCriteria): Observable<{ content: Organization[]; count?: number }> {
    return defer(async () => {
      const request = appRequest(HttpRequestType.POST, `${this.config.searchOrganizationApiPath}/search`)
        .withBody({ request: criteria })
        .build();
      type Answer = { response?: { content?: Organization[]; count?: number } };
      const { response } = await askForResult<Answer>(this.api, request);
      // Callers can rely on a list: an answer without `response` or `content` becomes an empty
      // one, and `count` is passed on if present.
      return { ...response, content: response?.content ?? [] };
    });
  }

  private async readActiveChannelId(): Promise<string | undefined> {
    return firstValueFrom(this.preferences.getString(FrameworkKeys.KEY_ACTIVE_CHANNEL_ID));
  }

  private async storeActiveChannelId(channelId: string): Promise<undefined> {
    // The field is set before the preference is written, so synchronous readers see the new
    // channel at once.
    this.activeChannelId = channelId;
    return firstValueFrom(this.preferences.putString(FrameworkKeys.KEY_ACTIVE_CHANNEL_ID, channelId));
  }

  private async readDefaultChannelId(): Promise<string> {
    const id = this.config.systemSettingsDefaultChannelIdKey;
    // The value of this setting is itself the channel's id.
    return (await firstValueFrom(this.systemSettings.getSystemSettings({ id }))).value;
  }

  private async readDefaultChannel(from?: CachedItemRequestSourceFrom): Promise<Channel> {
    return this.readChannel({ channelId: await this.readDefaultChannelId(), from });
  }

  private async readChannel({ channelId, from }: ChannelDetailsRequest): Promise<Channel> {
    const channel = await this.cachedItems.getFrom<Channel>(from, {
      id: channelId,
      itemKey: CHANNEL_LOCAL_KEY,
      fromServer: async () => {
        // An id such as "a/b" is encoded as "a%2Fb" and so stays a single part of the path.
        const path = `${this.config.channelApiPath}/read/${encodeURIComponent(channelId)}`;
        return this.fetch<Channel>('channel', path);
      },
      fromFile: async () => {
        const file = `${this.config.channelConfigDirPath}/channel-${channelId}.json`;
        // The shipped file has the channel one level deeper, under `channel`; taking it out gives
        // both sources the same shape.
        return (await this.readFile<{ channel: Channel }>(file)).channel;
      },
    });
    // Without a name nobody can choose it.
    const named = channel.frameworks?.filter(({ name }) => name);
    // `filter` has already made a new array, so sorting in place doesn't reorder the list of the
    // channel that the cache handed out. A channel without frameworks keeps undefined.
    return { ...channel, frameworks: named?.sort((a, b) => a.name.localeCompare(b.name)) };
  }

  private readFramework(frameworkId: string, request: FrameworkDetailsRequest): Promise<Framework> {
    // Sorting must come first, because the associations that remain are those with the next
    // category. If "medium" still stood before "board", the boards would lose the associations
    // that narrow the media.
    const prepare = ({ framework }: { framework: Framework }) =>
      FrameworkMapper.prepareFrameworkCategoryAssociations(
        FrameworkMapper.sortCategories(framework, request.requiredCategories),
      );
    // Both sources prepare the framework before handing it over, so the cache receives it sorted
    // and with its associations reduced. Channels are different: they are filtered and sorted
    // after each read.
    return this.cachedItems.getFrom<Framework>(request.from, {
      id: frameworkId,
      itemKey: FRAMEWORK_LOCAL_KEY,
      fromServer: async () => {
        const path = `${this.config.frameworkApiPath}/read/${encodeURIComponent(frameworkId)}`;
        const categories = request.requiredCategories.join(',');
        // The server's framework is wrapped again to match the shipped file, whose result holds it
        // under `framework`, so one `prepare` serves both.
        return prepare({ framework: await this.fetch('framework', path, { categories }) });
      },
      fromFile: async () =>
        prepare(await this.readFile(`${this.config.frameworkConfigDirPath}/framework-${frameworkId}.json`)),
    });
  }

  private fetch<T extends object>(name: string, path: string, parameters: Record<string, string> = {}): Promise<T> {
    const request = appRequest(HttpRequestType.GET, path).withParameters(parameters).build();
    return askForRecord(this.api, request, name);
  }

  /** The shipped files hold what the server would have answered. */
  private async readFile<Result>(path: string): Promise<Result> {
    // Callers pass a path below the assets folder. A missing file or invalid JSON rejects, which
    // counts as a failure of this source.
    return JSON.parse(await this.files.readFileFromAssets(FilePathUtil.ASSETS_PATH + path)).result;
  }
}
