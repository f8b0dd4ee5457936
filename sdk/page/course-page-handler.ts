/*
 * Settles what a course page is asked for before the default handler loads it. A member of an
 * organisation gets a section with that organisation's own courses; everyone else gets the page of
 * the organisation kept in the preferences, if there is one. `withChannel` makes the same
 * distinction, but hands back the criteria without loading a page.
 */
import { firstValueFrom } from 'rxjs';
import type { AuthService } from '../auth/types';
import type { FrameworkService } from '../framework/types';
import { PageAssemblerKeys } from '../preference-keys';
import type { SharedPreferences } from '../preferences/types';
import type { ProfileService } from '../profile/types';
import type { SystemSettingsService } from '../settings/types';
import type { DefaultPageHandler } from './default-page-handler';
import type { PageAssemble, PageAssembleCriteria } from './types';

/** The courses of an organisation: of the user's own, or of the one whose link was followed. */
export class CoursePageHandler {
  constructor(
    private readonly pages: DefaultPageHandler,
    private readonly auth: AuthService,
    private readonly profiles: ProfileService,
    private readonly frameworks: FrameworkService,
    private readonly settings: SystemSettingsService,
    private readonly preferences: SharedPreferences,
  ) {}

  async handle(criteria: PageAssembleCriteria): Promise<PageAssemble> {
    if (!(await this.belongsToOrganisation())) return this.pages.handle(await this.forFollowedLink(criteria));

    const ssoSectionId = await this.findOwnSection();
    // Without a known section, members get the page as asked for; a followed link is still
    // ignored.
    if (!ssoSectionId) return this.pages.handle(criteria);
    const channelId = await firstValueFrom(this.frameworks.getActiveChannelId());
    // For section 'state-courses' and channel 'vasantpur-channel', the section's filter becomes
    // 'batches.createdFor' with ['vasantpur-channel']. This object replaces any `sections` the
    // caller gave.
    const sections = { [ssoSectionId]: { filters: { 'batches.createdFor': [channelId] } } };
    return { ...(await this.pages.handle({ ...criteria, sections })), ssoSectionId };
  }

  /** A link changes nothing for the member of an organisation. */
  async withChannel(criteria: PageAssembleCriteria): Promise<PageAssembleCriteria> {
    const linked = await this.forFollowedLink(criteria);
    // `forFollowedLink` returns the same object when no organisation is kept, so the comparison by
    // identity spares the questions about session and profile.
    return linked === criteria || (await this.belongsToOrganisation()) ? criteria : linked;
  }

  /** Guests, and users who signed up themselves, belong to the default channel. */
  private async belongsToOrganisation(): Promise<boolean> {
    const session = await firstValueFrom(this.auth.getSession());
    return !!session && !(await firstValueFrom(this.profiles.isDefaultChannelProfile()));
  }

  private async forFollowedLink(criteria: PageAssembleCriteria): Promise<PageAssembleCriteria> {
    const organisationId = await firstValueFrom(this.preferences.getString(PageAssemblerKeys.KEY_ORGANISATION_ID));
    if (!organisationId) return criteria;
    // When the list names no page for the organisation, the name asked for stays and
    // `organisationId` alone tells the request apart.
    return { ...criteria, organisationId, name: (await this.findPage(organisationId)) ?? criteria.name };
  }

  /** Some organisations have a course page of their own. */
  private async findPage(organisationId: string): Promise<string | undefined> {
    const { value } = await firstValueFrom(this.settings.getSystemSettings({ id: 'tenantCoursePage' }));
    // A text that is no JSON list is logged and counts as no page, so the caller falls back on the
    // given name.
    try {
      const pages: { channelId: string; page: string }[] = JSON.parse(value);
      return pages.find(({ channelId }) => channelId === organisationId)?.page;
    } catch (error) {
      console.error('The list of course pages could not be read', error);
      return undefined;
    }
  }

  private async findOwnSection(): Promise<string | undefined> {
    try {
      // Awaited within the `try`, so a failed request also ends as undefined and `handle` loads
      // the page without the section.
      return (await firstValueFrom(this.settings.getSystemSettings({ id: 'ssoCourseSection' }))).value;
    } catch (error) {
      console.error("The section for an organisation's own courses is not known", error);
      return undefined;
    }
  }
}
