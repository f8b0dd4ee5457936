import { completionPercentage } from './completion-percentage';
import { type EnrolledCourse, LearningStatus } from './types';

export const doneOf = (states: readonly { contentId: string; status?: number }[]): Set<string> =>
  new Set(states.filter(({ status = 0 }) => status >= LearningStatus.COMPLETED).map(({ contentId }) => contentId));

/** How far somebody is who has `done` these contents: only lessons that the course has today count. */
export function howFar(lessons: readonly string[], done: ReadonlySet<string>, lastRead?: string) {
  const open = lessons.filter((lesson) => !done.has(lesson));
  const progress = lessons.length - open.length;
  return {
    progress,
    leafNodesCount: lessons.length,
    completionPercentage: completionPercentage(lessons.length, progress),
    /** The one that was opened last, or else the first that isn't done. Who has finished none begins at the beginning. */
    next: open.find((lesson) => progress && lesson === lastRead) ?? open.at(0),
  };
}

/** The same where the phone doesn't know the lessons: the platform's own figures, and on top what they haven't `counted` yet. */
export function howFarAsTold(course: EnrolledCourse, done: ReadonlySet<string>, counted?: ReadonlySet<string>) {
  const { leafNodesCount, completionPercentage: percentage = course.cProgress } = course;
  const told = Number(course.progress) || 0;
  // A platform that doesn't name the contents may have counted any of them.
  const news = counted ? [...done].filter((id) => !counted.has(id)).length : Math.max(done.size - told, 0);
  const isAsTold = !news && percentage !== undefined;
  return {
    progress: told + news,
    completionPercentage: isAsTold ? Number(percentage) : completionPercentage(leafNodesCount, told + news),
  };
}
