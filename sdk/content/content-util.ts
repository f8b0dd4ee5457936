import type { SdkConfig } from '../config';
import type { ContentRow } from '../content-upkeep/content-rows';
import { Rollup } from '../telemetry/types';
import { toAttributeText } from '../util/attribute-text';
import { toLocalIso } from '../util/dates';
import { parseRecord } from '../util/parse-record';
import { FileUtil, toFileUrl, toStoredPath } from '../util/paths';
import type { ContentData, HierarchyInfo } from './records';
import {
  ContentDisposition,
  ContentEncoding,
  ContentStatus,
  FileExtension,
  MimeType,
  State,
  Visibility,
} from './values';
import {
  addOrUpdateViralityMetadata,
  addViralityMetadataIfMissing,
  readOriginFromContentMap,
  readSizeFromContentMap,
  readTransferCountFromContentMap,
} from './virality';

const DEFAULT_COMPATIBILITY_LEVEL = 1;
const MAX_CONTENT_NAME = 30;

/** What `constructContentDBModel` can't read from the metadata. */
type ContentRowValues = Pick<ContentRow, 'visibility' | 'content_state'> &
  Partial<Pick<ContentRow, 'path' | 'manifest_version' | 'size_on_device' | 'source'>>;

/** Metadata as rows keep it, as text, or as a record. */
type Metadata = ContentData | string | null | undefined;

const parse = (data: Metadata): Partial<ContentData> =>
  (typeof data === 'string' ? parseRecord<ContentData>(data) : data) || {};

const versionOf = (data: Metadata) => Number.parseFloat(String(parse(data).pkgVersion ?? -1));

/** Reads contents' metadata, and holds the rules by which rows are kept. */
export const SdkContentUtil = {
  isAvailableLocally: (contentState: State) => contentState === State.ARTIFACT_AVAILABLE,

  isUpdateAvailable(serverData: Metadata, localData: Metadata): boolean {
    const [server, local] = [versionOf(serverData), versionOf(localData)];
    return server > 0 && local > 0 && server > local;
  },

  /** True for an empty list too: such a content is a collection. */
  hasChildren: (localData: Metadata) => 'children' in parse(localData),
  getChildContentsIdentifiers: (localData: Metadata) =>
    (parse(localData).children ?? []).map(({ identifier }) => identifier),

  /** All descendants of a collection. */
  getChildNodes: (localData: Metadata) => parse(localData).childNodes ?? [],
  /** -1 when none is named. */
  getVersion: versionOf,

  //#region Reading metadata
  readVisibility: ({ visibility }: ContentData) => visibility || Visibility.DEFAULT,
  readContentType: ({ contentType }: ContentData) => contentType?.toLowerCase(),
  readAudience({ audience }: ContentData): string {
    const list = [audience ?? []].flat().filter(Boolean);
    return list.length ? list.sort().join(',') : 'Learner';
  },
  readPragma: ({ pragma }: ContentData) => [pragma ?? []].flat().join(','),
  readPkgVersion: ({ pkgVersion }: ContentData) => pkgVersion,
  readCompatibilityLevel: ({ compatibilityLevel }: ContentData) => compatibilityLevel || DEFAULT_COMPATIBILITY_LEVEL,

  isCompatible: (appConfig: SdkConfig['appConfig'], level: number) =>
    appConfig.minCompatibilityLevel <= level && level <= appConfig.maxCompatibilityLevel,
  isDraftContent: (status: string | undefined) => status === ContentStatus.DRAFT,
  isExpired: (expires: string | undefined) => !!expires && Date.now() > Date.parse(expires),
  isInlineIdentity: (disposition: string | undefined, encoding: string | undefined) =>
    disposition === ContentDisposition.INLINE && encoding === ContentEncoding.IDENTITY,
  isOnlineContent: ({ contentDisposition }: ContentData) => contentDisposition === ContentDisposition.ONLINE,
  /** A unit is a chapter of a collection; it has no folder of its own. */
  isNotUnit: (mimeType: string, visibility: string) =>
    mimeType !== MimeType.COLLECTION || visibility !== Visibility.PARENT,
  isUnit: (item: ContentData) => !SdkContentUtil.isNotUnit(item.mimeType, SdkContentUtil.readVisibility(item)),
  //#endregion

  //#region How far a content has been passed on between devices
  addOrUpdateViralityMetadata,
  addViralityMetadataIfMissing,
  readOriginFromContentMap,
  readTransferCountFromContentMap,
  readSizeFromContentMap,
  //#endregion

  /** Folders and files are named after contents: an id that leaves its folder is refused. */
  isPlainIdentifier: (identifier: string) => /^[^/\\]+$/.test(identifier) && !/^\.+$/.test(identifier),

  /** Folder of all contents on a volume, whose path ends in "/". */
  getContentRootDir: (path: string) => `${path}content`,

  isFreeSpaceAvailable: FileUtil.isFreeSpaceAvailable,

  /** The other form of a folder's path: with "file://" for one as rows keep it, without for an address. */
  getBasePath(path: string | null | undefined): string {
    if (!path) return '';
    const stored = toStoredPath(path);
    return stored === path ? toFileUrl(path) : stored;
  },

  //#region Comparing a stored row with a package's item
  /** A draft of version 0 is never taken for one that is there already. */
  isDuplicateCheckRequired: (isDraft: boolean, pkgVersion: number | undefined) => isDraft && pkgVersion === 0,

  isImportFileExist(row: ContentRow | undefined, item: ContentData | undefined): boolean {
    if (!row || !item) return false;
    return (
      row.identifier === item.identifier &&
      row.visibility === SdkContentUtil.readVisibility(item) &&
      versionOf(row.local_data) >= versionOf(item)
    );
  },

  /** Whether the stored content stays: it is at least as new and has its files; or, to keep the lower version, it is older. */
  doesContentExist(
    row: ContentRow | undefined,
    identifier: string,
    pkgVersion: number | undefined,
    shouldKeepLowerVersion: boolean,
  ): boolean {
    if (row?.identifier !== identifier) return false;
    const isOlder = versionOf(row.local_data) < Number(pkgVersion ?? -1);
    return shouldKeepLowerVersion ? isOlder : !isOlder && SdkContentUtil.isAvailableLocally(row.content_state);
  },
  //#endregion

  //#region Writing a row again from the files on a volume
  getContentVisibility(row: ContentRow | undefined, objectType: string | undefined, visibility: string): string {
    if (objectType === 'Library') return Visibility.PARENT;
    return row && row.visibility !== Visibility.PARENT ? row.visibility : visibility;
  },

  getContentState: (row: ContentRow | undefined, state: State) => Math.max(row?.content_state ?? 0, state) as State,

  getContentAttribute: toAttributeText,

  /** The row of a content whose files are in `path`. */
  constructContentDBModel(data: ContentData, { path, ...values }: ContentRowValues) {
    return {
      identifier: data.identifier,
      server_data: '',
      path: toStoredPath(path ?? ''),
      manifest_version: null,
      size_on_device: 0,
      ...values,
      local_data: JSON.stringify(data),
      mime_type: data.mimeType,
      content_type: SdkContentUtil.readContentType(data) ?? '',
      audience: SdkContentUtil.readAudience(data),
      pragma: SdkContentUtil.readPragma(data),
      local_last_updated_on: toLocalIso(),
      board: SdkContentUtil.getContentAttribute(data.board),
      medium: SdkContentUtil.getContentAttribute(data.medium),
      grade: SdkContentUtil.getContentAttribute(data.gradeLevel),
      zorvcodes: SdkContentUtil.getContentAttribute(data.zorvcodes),
      child_nodes: SdkContentUtil.getContentAttribute(data.childNodes),
    } satisfies Partial<ContentRow>;
  },
  //#endregion

  //#region The ancestors of a content
  getRollup(identifier: string, hierarchyInfo: HierarchyInfo[] | undefined): Rollup {
    const levels = hierarchyInfo?.slice(0, 4) ?? [{ identifier }];
    return Object.assign(new Rollup(), ...levels.map((level, i) => ({ [`l${i + 1}`]: level.identifier })));
  },
  /** As `getRollup`, but a content without ancestors is its own first level. */
  getContentRollup: (identifier: string, hierarchyInfo: HierarchyInfo[] | undefined) =>
    SdkContentUtil.getRollup(identifier, hierarchyInfo?.length ? hierarchyInfo : undefined),
  //#endregion

  /** The records of a user, of a content, or of both; of all when neither is given. For tables with `uid` and `identifier`. */
  getUidnIdentifierFiler(uid?: string, identifier?: string) {
    const given = Object.entries({ uid, identifier }).flatMap(([column, value]) => (value ? [{ column, value }] : []));
    return {
      selection: given.map(({ column }) => `${column} = ?`).join(' AND '),
      selectionArgs: given.map(({ value }) => value),
    };
  },

  /** The first element for each value of `key`. */
  deDupe<T>(list: readonly T[], key: keyof T): T[] {
    const seen = new Set<unknown>();
    return list.filter((element) => !seen.has(element[key]) && seen.add(element[key]));
  },

  /** Name of the package that holds these contents, the exported one first. */
  getExportedFileName(rows: ContentRow[], appName: string): string {
    if (!rows.length) return `blank.${FileExtension.CONTENT}`;
    const { name = '', pkgVersion } = parse(rows[0].local_data);
    const characters = [...name];
    const short = characters.length > MAX_CONTENT_NAME ? `${characters.slice(0, 27).join('')}...` : name;
    return `${appName.toLowerCase()}_${short.replace(/[/\\]/g, '_')}-v${pkgVersion}.${FileExtension.CONTENT}`;
  },
};
