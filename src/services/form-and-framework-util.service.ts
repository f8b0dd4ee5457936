import { inject, Injectable } from '@angular/core';
import { versionCode } from '@platform/app-version';
import {
  CachedItemRequestSourceFrom,
  type FormRequest,
  type Organization,
  type Profile,
  type ServerProfile,
  SignInError,
  type WebviewSessionProviderConfig,
} from '@sdk';
import { logFailure } from '@sdk/util/log-failure';
import { soon } from '@sdk/util/soon';
import { ContentFilterConfig, ContentType, PreferenceKey, SystemSettingsIds } from '@src/app/constants';
import { FORM_SERVICE, FRAMEWORK_SERVICE, SHARED_PREFERENCES, SYSTEM_SETTINGS_SERVICE } from '@src/config/sdk-tokens';
import { monthDayAndTime } from '@src/util/dates';
import { dueUpgrade, type UpgradeFormField } from '@src/util/due-upgrade';
import { firstValueFrom } from 'rxjs';
import { LoggedInProfileService, type ProfileUpdate } from './logged-in-profile.service';
import type { UpgradeInfo } from './upgrade-info';

/** One entry of a form; each form has members of its own. */
export interface FormField {
  code: string;
  name?: string;
  values?: unknown;
  /** JSON text: the names by language code. */
  translations?: string;
  [member: string]: unknown;
}

/** How long a user waits for a form that only makes a list better, in milliseconds. */
const PATIENCE = 3000;

/** Too old for every platform, also one that names no version. */
const TOO_OLD_WEB_VIEW = 54;

const CONTENT_TYPES: Record<string, readonly string[] | undefined> = {
  [ContentFilterConfig.NAME_LIBRARY]: ContentType.FOR_LIBRARY_TAB,
  [ContentFilterConfig.NAME_COURSE]: ContentType.FOR_COURSE_TAB,
  [ContentFilterConfig.NAME_DOWNLOADS]: ContentType.FOR_DOWNLOADED_TAB,
  [ContentFilterConfig.NAME_ZORVCODE]: ContentType.FOR_ZORV_CODE_SEARCH,
};

/** Reads what the platform configures for the app: its forms and system settings. */
@Injectable({ providedIn: 'root' })
export class FormAndFrameworkUtilService {
  private readonly formService = inject(FORM_SERVICE);
  private readonly systemSettingsService = inject(SYSTEM_SETTINGS_SERVICE);
  private readonly frameworkService = inject(FRAMEWORK_SERVICE);
  private readonly preferences = inject(SHARED_PREFERENCES);
  private readonly loggedInProfile = inject(LoggedInProfileService);

  /** What the server has once answered holds until the app ends. */
  private readonly forms = new Map<string, Promise<FormField[]>>();
  private rootOrganizations: Organization[] = [];

  /** Reads the patterns of codes and links ahead of the first scan. The start of the app needn't wait for them. */
  async init(): Promise<void> {
    await this.getZorvcodeRegexFormApi();
  }

  /** The pages of a sign-in or account merge. Fails with `SignInError` when the platform doesn't name them. */
  async getWebviewSessionProviderConfig(context: 'login' | 'migrate' | 'merge'): Promise<WebviewSessionProviderConfig> {
    const configs = await this.read<WebviewSessionProviderConfig & { context: string }>({
      type: 'config',
      subType: 'login',
      action: 'get',
      from: CachedItemRequestSourceFrom.SERVER,
    });
    const config = configs.find((candidate) => candidate.context === context);
    if (!config) throw new SignInError('SESSION_PROVIDER_CONFIG_NOT_FOUND');
    return withAllLists(config);
  }

  /** Empty when it can't be read; so is the next one. */
  getCourseFilterConfig(): Promise<FormField[]> {
    return this.readOnce('pageassemble', 'course', 'filter_v2');
  }
  getLocationConfig(): Promise<FormField[]> {
    return this.readOnce('config', 'location', 'get');
  }

  /** The pattern of the codes that are printed in books; "" when it can't be read. */
  getZorvcodeRegexFormApi(): Promise<string> {
    return this.urlPattern('zorvcode');
  }
  /** The pattern of the links that open something in the app; "" when it can't be read. */
  getDeeplinkRegexFormApi(): Promise<string> {
    return this.urlPattern('identifier');
  }

  /**
   * The content types that a list shows, by a name of `ContentFilterConfig`: the usual ones if the platform hasn't told them
   * in time, as the list itself waits for them.
   */
  async getSupportedContentFilterConfig(name: string): Promise<string[] | undefined> {
    const fields = await soon(this.readOnce('config', 'content', 'filter'), PATIENCE);
    if (!fields?.length) return CONTENT_TYPES[name]?.slice();
    const filter = fields.find((field) => field.name === name && field.code === ContentFilterConfig.CODE_CONTENT_TYPE);
    return filter?.values as string[] | undefined;
  }

  /** The upgrade that this version of the app needs or may have. One that was taken back must keep nobody out any more. */
  async checkNewAppVersion(): Promise<UpgradeInfo | undefined> {
    const language = await firstValueFrom(this.preferences.getString(PreferenceKey.SELECTED_LANGUAGE_CODE));
    const fields = await this.read<UpgradeFormField>({
      type: 'app',
      subType: 'install',
      action: 'upgrade',
      from: CachedItemRequestSourceFrom.SERVER,
    });
    return dueUpgrade(fields, language || 'en', Number(await versionCode()));
  }

  /** Brings a signed-in user's categories into the local profile. */
  updateLoggedInUser(profileRes: ServerProfile, profileData: Profile): Promise<ProfileUpdate> {
    return this.loggedInProfile.update(profileRes, profileData);
  }

  /** The present time as text, such as "Jul 08, 1993 03:04:05 PM". */
  formatDate(): string {
    return monthDayAndTime(Date.now());
  }

  /** Nothing when they can't be read. */
  async getRootOrganizations(): Promise<Organization[] | undefined> {
    if (this.rootOrganizations.length) return this.rootOrganizations;
    const search = { filters: { isRootOrg: true }, fields: ['hashTagId', 'orgName', 'slug'] };
    try {
      this.rootOrganizations = (await firstValueFrom(this.frameworkService.searchOrganization(search))).content;
      return this.rootOrganizations;
    } catch (error) {
      logFailure('The root organisations were not read', error);
      return undefined;
    }
  }

  getCourseFrameworkId(): Promise<string> {
    return this.systemSetting(SystemSettingsIds.COURSE_FRAMEWORK_ID);
  }
  getCustodianOrgId(): Promise<string> {
    return this.systemSetting(SystemSettingsIds.CUSTODIAN_ORG_ID);
  }

  /** What an organisation asks its teachers when they prove who they are. */
  getTenantSpecificMessages(rootOrgId: string): Promise<FormField[]> {
    return this.read({ type: 'user', subType: 'externalIdVerification', action: 'onboarding', rootOrgId });
  }

  /** The newest major version of the web view that is too old for the app. */
  async getWebviewConfig(): Promise<number> {
    const [first] = await this.read<{ version?: string }>({
      type: 'config',
      subType: 'webview_version',
      action: 'get',
    });
    return parseInt(first?.version ?? '', 10) || TOO_OLD_WEB_VIEW;
  }

  private async urlPattern(code: string): Promise<string> {
    const patterns = await this.readOnce('config', 'supportedUrlRegex', 'get');
    return (patterns.findLast((pattern) => pattern.code === code)?.values as string | undefined) ?? '';
  }

  private async systemSetting(id: string): Promise<string> {
    return (await firstValueFrom(this.systemSettingsService.getSystemSettings({ id }))).value;
  }

  /** Empty after a failure; the next call then asks again. */
  private readOnce(type: string, subType: string, action: string): Promise<FormField[]> {
    const key = `${type}/${subType}/${action}`;
    const fields = this.forms.get(key) ?? this.readOrNone(key, { type, subType, action });
    this.forms.set(key, fields);
    return fields;
  }

  private async readOrNone(key: string, request: FormRequest): Promise<FormField[]> {
    const fields = await this.read(request).catch((error) => {
      logFailure(`The form ${key} was not read`, error);
      return [];
    });
    if (!fields.length) this.forms.delete(key);
    return fields;
  }

  private async read<Field = FormField>(request: FormRequest): Promise<Field[]> {
    const { form } = await firstValueFrom(this.formService.getForm<Field>(request));
    return form.data?.fields ?? [];
  }
}

/** The platform may leave out an empty list of parameters. */
function withAllLists({ target, return: rules }: WebviewSessionProviderConfig): WebviewSessionProviderConfig {
  return {
    target: { ...target, params: target.params ?? [] },
    return: (rules ?? []).map(({ type, when }) => ({ type, when: { ...when, params: when.params ?? [] } })),
  };
}
