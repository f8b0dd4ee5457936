import { type FrameworkCategory, FrameworkCategoryCodesGroup, type FrameworkService } from '@sdk';
import { firstValueFrom } from 'rxjs';

/** The boards, media, classes and subjects of a framework, with their translations; none without a framework. */
export async function readCategories(frameworks: FrameworkService, frameworkId?: string): Promise<FrameworkCategory[]> {
  if (!frameworkId) return [];
  const requiredCategories = FrameworkCategoryCodesGroup.DEFAULT_FRAMEWORK_CATEGORIES;
  const framework = await firstValueFrom(frameworks.getFrameworkDetails({ frameworkId, requiredCategories }));
  return framework.categories ?? [];
}
