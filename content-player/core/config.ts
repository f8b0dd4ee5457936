import type {
  OverlaySwitches,
  PlayerConfig,
  PlayerContent,
  PlayerContext,
  PlayerCorrelation,
  PlayerHierarchy,
  PlayerRollup,
  PlayerUserRequest,
  PluginReference,
} from '@platform/player/types';

const LESSON_MIMETYPE = 'application/vnd.drovan.vkml-archive';
export const HTML_MIMETYPE = 'application/vnd.drovan.html-archive';
export const COLLECTION_MIMETYPE = 'application/vnd.drovan.content-collection';

/** A content as the server describes it, with its place on the device and in its book. */
export interface ContentMetadata {
  identifier: string;
  mimeType: string;
  name?: string;
  owner?: string;
  code?: string;
  contentType?: string;
  status?: string;
  pkgVersion?: string | number;
  artifactUrl?: string;
  streamingUrl?: string;
  previewUrl?: string;
  appIcon?: string;
  displayScore?: boolean;
  scoreDisplayConfig?: string;
  hierarchyInfo?: PlayerHierarchy;
  rollup?: PlayerRollup;
  isAvailableLocally?: boolean;
  source?: PlayerContent['source'];
  isAvailable?: boolean;
  basePath?: string;
  basepath?: string;
  baseDir?: string;
  /** A lesson's document. */
  body?: unknown;
  [field: string]: unknown;
}

/** The fields of the configuration that go into telemetry. */
export interface OtherData {
  env?: string;
  sid?: string;
  did?: string;
  uid?: string;
  mode?: string;
  channel?: string;
  pdata?: Partial<PlayerContext['pdata']>;
  cdata?: PlayerCorrelation[];
  rollup?: PlayerRollup;
  object?: { id?: string; type?: string; ver?: string; rollup?: PlayerRollup };
  etags?: { dims: unknown[]; app: unknown[]; partner: unknown[] };
  enableValidation?: boolean;
  enableTelemetryValidation?: boolean;
}

/** A browser preview tells more than the app, and may leave out anything. */
export interface LaunchContext extends Partial<PlayerContext> {
  contentId?: string;
  mode?: string;
  uid?: string;
  authToken?: string;
}

export interface LaunchSettings extends Partial<Omit<PlayerConfig, 'overlay'>> {
  overlay?: Partial<OverlaySwitches>;
  repos?: string | string[];
  [setting: string]: unknown;
}

/** What `initializePreview` takes: the app's `PlayerLaunchConfig`, or a part of it. */
export interface Launch {
  context?: LaunchContext;
  config?: LaunchSettings | PlayerConfig;
  metadata?: PlayerContent | ContentMetadata | string | null;
  appContext?: Partial<PlayerUserRequest>;
  object?: { rollup?: PlayerRollup };
  data?: unknown;
  uid?: string;
}

const plugin = (name: string, ver = '1.0'): PluginReference => ({ id: `org.drovan.${name}`, ver, type: 'plugin' });

/** The player's defaults. */
export const AppConfig = {
  version: '1.0.0',
  canvasVersion: '1.0.0',
  host: '',
  apislug: '/api',
  s3ContentHost: '/assets/public/content/',
  assetbase: 'assets/icons/',
  questionMinFontSize: '1.25em',
  recorder: 'android',
  heartBeatTime: 60_000,
  isCorePluginsPackaged: true,
  corePluginspath: 'coreplugins',
  devicePluginspath: 'content-plugins',
  previewPluginspath: 'content-plugins',
  defaultPlugins: ['launcher', 'repo', 'alert', 'telemetrysync', 'nextnavigation', 'previousnavigation', 'pelma'].map(
    (name) => plugin(name),
  ),
  contentLaunchers: [
    plugin('vkmlrenderer'),
    plugin('pdfrenderer'),
    plugin('videorenderer', '1.1'),
    plugin('youtuberenderer'),
    plugin('epubrenderer'),
    plugin('htmlrenderer'),
    plugin('extcontentpreview'),
  ],
  mimetypes: [
    LESSON_MIMETYPE,
    HTML_MIMETYPE,
    'application/vnd.drovan.h5p-archive',
    'application/pdf',
    'video/mp4',
    'video/webm',
    'video/x-youtube',
    'application/epub',
    'text/x-url',
  ],
  defaultMetadata: { identifier: 'org.drovan.item.sample', mimeType: LESSON_MIMETYPE } as ContentMetadata,
  // prettier-ignore
  telemetryEventsConfigFields: [
    'env', 'sid', 'did', 'channel', 'pdata', 'cdata', 'mode', 'rollup', 'dims', 'app', 'partner',
    'enableTelemetryValidation',
  ],
  etags: { dims: [], app: [], partner: [] } as NonNullable<OtherData['etags']>,
  /** The app knows the player's events by this name. */
  pdata: { pid: 'contentplayer' } as Partial<PlayerContext['pdata']> & { pid: string },
  showEndPage: false,
  overlay: {
    showOverlay: true,
    showNext: true,
    showPrevious: true,
    showReload: true,
    // Lessons ask for this button only where there is an answer to submit.
    showSubmit: true,
    showContentClose: false,
    showUser: false,
    enableUserSwitcher: false,
    menu: { showTeachersInstruction: true },
  } as OverlaySwitches,
  splash: { text: '', icon: '', bgImage: 'assets/icons/splacebackground_1.png', webLink: '' },
  languageInfo: {} as Record<string, string>,
};

/** The defaults, with all that the launch, its context and its settings say on top. */
export type GlobalConfig = typeof AppConfig &
  Omit<LaunchContext, 'pdata'> & {
    context: LaunchContext;
    config: LaunchSettings;
    appContext: Partial<PlayerUserRequest>;
    object: { rollup?: PlayerRollup };
    otherData: OtherData;
    metadata?: ContentMetadata;
    data?: unknown;
    /** The folder or the streaming address of the content's files. */
    basepath?: string;
    rollup?: PlayerRollup;
    endPage?: PlayerConfig['endPage'] | PlayerConfig['endPage'][number];
    appInfo?: Record<string, unknown>;
    [setting: string]: unknown;
  };

type Fields = Record<string, unknown>;

export const isRecord = (value: unknown): value is Fields =>
  !!value && typeof value === 'object' && !Array.isArray(value);

/** Merges records deeply and joins lists; the inputs stay as they are. */
export function mergeJSON<A extends object, B extends object>(defaults: A, overrides: B): A & B {
  const merged = new Map<string, unknown>(Object.entries(defaults));
  for (const [name, value] of Object.entries(overrides)) {
    const base = merged.get(name);
    if (isRecord(base) && isRecord(value)) merged.set(name, mergeJSON(base, value));
    else if (Array.isArray(base) && Array.isArray(value)) merged.set(name, union(base, value));
    else merged.set(name, value);
  }
  return Object.fromEntries(merged) as A & B;
}

/** A plugin that both lists name is kept once, in the later version. */
function union(first: unknown[], second: unknown[]): unknown[] {
  const key = (item: unknown) => (isRecord(item) && item['type'] === 'plugin' ? `plugin ${item['id']}` : item);
  return [...new Map([...first, ...second].map((item) => [key(item), item])).values()];
}

/** Turns the app's record of a content into the one that the player works with. */
export function flattenMetadata(record: PlayerContent | ContentMetadata): ContentMetadata {
  if (!isRecord(record.contentData)) return record as ContentMetadata;
  const { identifier, mimeType, hierarchyInfo, isAvailableLocally, basePath, rollup } = record;
  const place = Object.entries({ hierarchyInfo, isAvailableLocally, basePath, basepath: basePath, rollup });
  return {
    identifier,
    mimeType,
    ...record.contentData,
    ...Object.fromEntries(place.filter(([, value]) => value !== undefined)),
    // Not what its own metadata says.
    source: record.source,
  };
}

/** The configuration of a launch. `mode` is the environment of its telemetry unless the launch names one. */
export function buildConfig(launch: Launch, mode: (config: GlobalConfig) => string): GlobalConfig {
  const { config = {}, appContext = {} } = launch;
  const context = { ...launch.context };
  const own = `.${AppConfig.pdata.pid}`;
  if (context.pdata?.pid && !context.pdata.pid.includes(own)) {
    context.pdata = { ...context.pdata, pid: context.pdata.pid + own };
  }
  const flat: Fields & LaunchContext = { ...launch, ...context, ...config };
  const record = typeof launch.metadata === 'string' ? JSON.parse(launch.metadata) : launch.metadata;
  const metadata = record ? flattenMetadata(record) : undefined;
  const merged = mergeJSON(structuredClone(AppConfig), {
    ...flat,
    ...(flat.contextRollup && { rollup: flat.contextRollup }),
    context,
    config,
    appContext,
    metadata,
    basepath: flat['basePath'] ?? flat['basepath'],
    object: { rollup: metadata?.rollup ?? flat.objectRollup ?? {}, ...launch.object },
  }) as GlobalConfig;
  return { ...merged, otherData: telemetryFields(merged, mode(merged)) };
}

function telemetryFields(config: GlobalConfig, mode: string): OtherData {
  const named = config.telemetryEventsConfigFields.filter((name) => config[name] != null);
  const { dims, app, partner, ...fields } = Object.fromEntries(named.map((name) => [name, config[name]]));
  const { etags } = AppConfig;
  return {
    ...fields,
    etags: { dims: dims ?? etags.dims, app: app ?? etags.app, partner: partner ?? etags.partner },
    object: config.object,
    env: config['env'] ?? mode,
  } as OtherData;
}
