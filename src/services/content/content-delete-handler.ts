import { inject, Injectable } from '@angular/core';
import { type ContentDelete, ContentDeleteStatus } from '@sdk';
import { Environment, InteractSubtype, PageId } from '@src/app/constants';
import { CONTENT_SERVICE } from '@src/config/sdk-tokens';
import { serverText } from '@src/texts';
import { fileSizeText } from '@src/util/file-size';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { firstValueFrom } from 'rxjs';
import { Events } from '../events.service';
import { LoaderService } from '../loader.service';
import { QuestionService } from '../question.service';
import { ToastService } from '../toast.service';
import { type ContentInfo, eventContext } from './content-info';

interface Deletable {
  identifier: string;
  contentData: { name: string; size?: number | string };
}

type DetailsPageId = typeof PageId.CONTENT_DETAIL | typeof PageId.COLLECTION_DETAIL | typeof PageId.COURSE_DETAIL;

/** Takes one lesson, textbook or course off the device, and tells the user how it went. */
@Injectable({ providedIn: 'root' })
export class ContentDeleteHandler {
  private readonly contents = inject(CONTENT_SERVICE);
  private readonly loaders = inject(LoaderService);
  private readonly toasts = inject(ToastService);
  private readonly events = inject(Events);
  private readonly questions = inject(QuestionService);
  private readonly removing = new Set<string>();
  private readonly telemetry = screenTelemetry(PageId.SINGLE_DELETE_CONFIRMATION_POPUP, Environment.HOME);

  /** Asks first. Answers whether the content is gone. */
  async showContentDeletePopup(
    { identifier, contentData }: Deletable,
    isChildContent: boolean,
    contentInfo: ContentInfo,
    pageId: DetailsPageId,
  ): Promise<boolean> {
    this.telemetry.viewed({ ...eventContext(contentInfo), subtype: pageId });
    const size = (await this.measure([{ contentId: identifier, isChildContent }])) ?? contentData.size;
    const isConfirmed = await this.questions.ask({
      heading: 'DELETE',
      title: 'CONTENT_DELETE',
      // Set apart, or Urdu moves the question mark of an English name to its front.
      note: serverText(`\u2068${contentData.name}\u2069`),
      text: ['DELETE_CONTENT_SIZE', { content_size: fileSizeText(size) }],
      tone: 'danger',
      yes: 'REMOVE',
    });
    return !!isConfirmed && this.deleteContent(identifier, isChildContent, contentInfo, pageId);
  }

  /** How many bytes go with these contents: others may hold some of their lessons. Nothing when that can't be told. */
  measure(contentDeleteList: ContentDelete[]): Promise<number | undefined> {
    return firstValueFrom(this.contents.measureDeletion({ contentDeleteList })).catch((error) => {
      console.error('What a removal frees was not measured', error);
      return undefined;
    });
  }

  /** Doesn't ask. Answers whether the content is gone. */
  async deleteContent(
    identifier: string,
    isChildContent: boolean,
    contentInfo: ContentInfo,
    pageId: DetailsPageId,
  ): Promise<boolean> {
    this.telemetry.touched(InteractSubtype.DELETE_CLICKED, { ...eventContext(contentInfo), pageId });
    if (!(await this.loaders.withLoader(this.remove(identifier, isChildContent)))) {
      this.toasts.showToast('CONTENT_DELETE_FAILED');
      return false;
    }
    this.events.publish('savedResources:update', { update: true });
    this.toasts.showToast('MSG_RESOURCE_DELETED');
    return true;
  }

  /** What is on its way for it is taken out of the queue, which is no failure. */
  isRemoving(identifier: string): boolean {
    return this.removing.has(identifier);
  }

  private async remove(contentId: string, isChildContent: boolean): Promise<boolean> {
    this.removing.add(contentId);
    try {
      const request = { contentDeleteList: [{ contentId, isChildContent }] };
      const [answer] = await firstValueFrom(this.contents.deleteContent(request));
      return answer?.status === ContentDeleteStatus.DELETED_SUCCESSFULLY;
    } catch (error) {
      console.error('A content was not deleted', error);
      return false;
    } finally {
      this.removing.delete(contentId);
    }
  }
}
