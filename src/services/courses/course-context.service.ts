import { inject, Injectable } from '@angular/core';
import type { CourseContext } from '@sdk';
import { parseRecord } from '@sdk/util/parse-record';
import { PreferenceKey, RouterLinks } from '@src/app/constants';
import { SHARED_PREFERENCES } from '@src/config/sdk-tokens';
import { firstValueFrom } from 'rxjs';
import type { PlayedCourse } from '../content/content-info';
import { NavigationService } from '../navigation.service';

const COURSE_PAGES = [RouterLinks.ENROLLED_COURSE_DETAILS, RouterLinks.CONTENT_DETAILS, RouterLinks.PLAYER];

/** Tells the SDK which batch the lessons that follow count for. Never rejects. */
@Injectable({ providedIn: 'root' })
export class CourseContextService {
  private readonly preferences = inject(SHARED_PREFERENCES);
  private readonly navigation = inject(NavigationService);

  /** Without a context, they count for none. */
  set(context?: CourseContext): Promise<void> {
    return this.store(context ? JSON.stringify(context) : '');
  }

  /** For a lesson of this course: a link may have opened another course above it, or a lesson of none. */
  async returnTo({ userId, courseId, batchId, batch }: PlayedCourse): Promise<void> {
    const text = await firstValueFrom(this.preferences.getString(PreferenceKey.CONTENT_CONTEXT)).catch(() => '');
    // That one knows best in which batch the user is now.
    if (!batchId || parseRecord<CourseContext>(text)?.courseId === courseId) return;
    await this.set({ userId, courseId, batchId, batchStatus: batch?.status || undefined });
  }

  /** Answers how to return to the present one. */
  async keep(): Promise<() => Promise<void>> {
    const text = await firstValueFrom(this.preferences.getString(PreferenceKey.CONTENT_CONTEXT)).catch(() => '');
    return () => this.store(text ?? '');
  }

  /** It stays while the user is on a page of the course or of its lessons. */
  async forgetOutsideCourse(): Promise<void> {
    if (!COURSE_PAGES.some((page) => this.navigation.isInFront(page))) await this.set();
  }

  private async store(text: string): Promise<void> {
    try {
      await firstValueFrom(this.preferences.putString(PreferenceKey.CONTENT_CONTEXT, text));
    } catch (error) {
      console.error('The present course was not noted', error);
    }
  }
}
