import {
  type CategoryTerm,
  type Framework,
  type FrameworkCategory,
  FrameworkCategoryCode,
  type FrameworkDetailsRequest,
  type FrameworkService,
  type FrameworkUtilService,
  type GetFrameworkCategoryTermsRequest,
  type GetSuggestedFrameworksRequest,
} from '@sdk';
import { firstValueFrom } from 'rxjs';

/**
 * Always all of them, whatever is needed at the moment: the device keeps what the first request brought, and courses may
 * follow the framework of a board.
 */
const requiredCategories = Object.values(FrameworkCategoryCode);

type Asked<Request> = Omit<Request, 'requiredCategories'>;

/** A framework with all its categories. */
export function readFramework(
  frameworks: Pick<FrameworkService, 'getFrameworkDetails'>,
  request: Asked<FrameworkDetailsRequest>,
): Promise<Framework> {
  return firstValueFrom(frameworks.getFrameworkDetails({ ...request, requiredCategories }));
}

/** The categories alone, with their translations; none without a framework. */
export async function readCategories(
  frameworks: Pick<FrameworkService, 'getFrameworkDetails'>,
  frameworkId?: string,
): Promise<FrameworkCategory[]> {
  return (frameworkId && (await readFramework(frameworks, { frameworkId })).categories) || [];
}

/** The terms of one category. In the language "" they have the names by which the platform knows them. */
export function readTerms(
  frameworks: Pick<FrameworkUtilService, 'getFrameworkCategoryTerms'>,
  request: Asked<GetFrameworkCategoryTermsRequest>,
): Promise<CategoryTerm[]> {
  return firstValueFrom(frameworks.getFrameworkCategoryTerms({ ...request, requiredCategories }));
}

/** The frameworks that the user's channel offers. */
export function readSuggestedFrameworks(
  frameworks: Pick<FrameworkUtilService, 'getActiveChannelSuggestedFrameworkList'>,
  request: Asked<GetSuggestedFrameworksRequest>,
): Promise<Framework[]> {
  return firstValueFrom(frameworks.getActiveChannelSuggestedFrameworkList({ ...request, requiredCategories }));
}
