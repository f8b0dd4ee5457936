import { content } from '../../core/state';
import { openInBrowser } from '../../host/app-window';
import { isInApp, parentPath } from '../../host/page';
import { reportFailure } from '../failure';

/** Opens a link of the current content outside the player. Says so and resolves with false when that fails. */
export async function openWebLink(link: string): Promise<boolean> {
  const isPage = /^https?:/i.test(link);
  try {
    await (isInApp || !isPage ? openInBrowser(link) : openThroughPortal(link, content.value.identifier));
    return true;
  } catch (error) {
    reportFailure(error);
    return false;
  }
}

async function openThroughPortal(link: string, contentId: string): Promise<void> {
  const handOver = { redirectUrl: redirectUrl(link, contentId, parentPath()), timetobethere: 500 };
  await new Promise((resolve) => setTimeout(resolve, 200));
  const opened = window.open(`${location.origin}/learn/redirect`, '_blank');
  if (!opened) throw new Error('The browser opens no window.');
  Object.assign(opened, handOver);
}

/** The link as the portal's redirect page takes it; on a course's page it names the course and the batch too. */
export function redirectUrl(link: string, contentId: string, portalPath: string): string {
  const parts = portalPath.split('/');
  const [, area, kind, courseId, batchId] = parts;
  const isCoursePage = parts.length > 5 && area === 'learn' && kind === 'course';
  return `${link}${isCoursePage ? `#&courseId=${courseId}#&batchId=${batchId}` : ''}#&contentId=${contentId}`;
}
