/*
 * Answers what a user can choose from: the frameworks of a channel and the terms of one category.
 * Each method reads through `FrameworkService`, which picks between cache, files and server, and
 * then shapes the result with `FrameworkMapper` and `selectCategoryTerms`. Work starts on
 * subscription and is done again for each subscriber. The class keeps no state of its own, but
 * reading terms may change the stored active framework.
 */
import { defer, firstValueFrom, type Observable } from 'rxjs';
import { FrameworkKeys } from '../preference-keys';
import type { SharedPreferences } from '../preferences/types';
import type { ProfileService } from '../profile/types';
import { selectCategoryTerms } from './category-terms';
import { FrameworkMapper } from './framework-mapper';
import type {
  CategoryTerm,
  Channel,
  ChannelDetailsRequest,
  Framework,
  FrameworkService,
  FrameworkUtilService,
  GetFrameworkCategoryTermsRequest,
  GetSuggestedFrameworksRequest,
} from './types';

export class FrameworkUtilServiceImpl implements FrameworkUtilService {
  constructor(
    private readonly frameworks: FrameworkService,
    private readonly profiles: ProfileService,
    private readonly preferences: SharedPreferences,
  ) {}

  getActiveChannel({ from }: Pick<ChannelDetailsRequest, 'from'> = {}): Observable<Channel> {
    return defer(async () => {
      const channelId = await firstValueFrom(this.frameworks.getActiveChannelId());
      return firstValueFrom(this.frameworks.getChannelDetails({ channelId, from }));
    });
  }

  getActiveChannelSuggestedFrameworkList(request: GetSuggestedFrameworksRequest): Observable<Framework[]> {
    return defer(async () => {
      const { language, requiredCategories, from, ignoreActiveChannel } = request;
      const profile = await firstValueFrom(this.profiles.getActiveSessionProfile({ requiredFields: [] }));
      // Only a profile with a `serverProfile` gets the active channel. Guests, and callers that
      // set `ignoreActiveChannel`, get the default one.
      const channel = await firstValueFrom(
        profile.serverProfile && !ignoreActiveChannel
          ? this.getActiveChannel({ from })
          : this.frameworks.getDefaultChannelDetails({ from }),
      );
      if (channel.frameworks?.length) {
        // The mapper's function is passed bare, so it is called without `this` and also receives
        // the position and the whole list from `map`.
        return channel.frameworks
          .map(FrameworkMapper.prepareFrameworkCategoryAssociations)
          .map((framework) => FrameworkMapper.prepareFrameworkTranslations(framework, language));
      }
      // Reached when the list is absent or empty. `defaultFramework` may be undefined too, and it
      // is then left to `getFrameworkDetails` to find a framework or fail.
      const frameworkId = channel.defaultFramework;
      const only = await firstValueFrom(this.frameworks.getFrameworkDetails({ frameworkId, requiredCategories, from }));
      return [{ ...only, index: 0 }];
    });
  }

  getFrameworkCategoryTerms(request: GetFrameworkCategoryTermsRequest): Observable<CategoryTerm[]> {
    return defer(async () => {
      const framework = FrameworkMapper.prepareFrameworkTranslations(
        await this.readFramework(request),
        request.language,
      );
      // Storing is neither awaited nor allowed to spoil the answer: a failure is logged and the
      // terms are returned all the same. Code that reads the key right afterwards can't count on
      // the new id.
      if (!request.keepsActiveFramework) {
        this.preferences
          .putString(FrameworkKeys.KEY_ACTIVE_CHANNEL_ACTIVE_FRAMEWORK_ID, framework.identifier)
          .subscribe({ error: (error) => console.warn('The current framework was not stored', error) });
      }
      return selectCategoryTerms(framework, request);
    });
  }

  private async readFramework(request: GetFrameworkCategoryTermsRequest): Promise<Framework> {
    const { frameworkId, requiredCategories, from } = request;
    // A framework that the caller knows is one it has just read: the copy kept on the device will do.
    if (frameworkId) return firstValueFrom(this.frameworks.getFrameworkDetails({ frameworkId, requiredCategories }));
    // `from` applies to both reads: asking the server for the framework alone could follow an
    // outdated `defaultFramework`.
    const { defaultFramework } = await firstValueFrom(this.getActiveChannel({ from }));
    return firstValueFrom(
      this.frameworks.getFrameworkDetails({ frameworkId: defaultFramework, requiredCategories, from }),
    );
  }
}
