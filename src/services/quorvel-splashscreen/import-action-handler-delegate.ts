/*
 * Brings files from other apps into this one: content packages, archives of users and archives of
 * telemetry. The extension and the sender decide which of two serial queues takes the work: one
 * for offers that open with a question, the other for work that can start by itself. A shared
 * wrapper around the work turns a failure into a message and then finishes the file. A package is
 * imported behind its own popover and may lead on to its content, while archives run under a
 * loader and end in a toast.
 */
import { inject, Injectable } from '@angular/core';
import { FileError, files } from '@platform/files';
import { finishFile } from '@platform/splash/arrivals';
import type { Received } from '@platform/splash/inbox';
import { type Original, originalOf } from '@platform/splash/originals';
import { ArchiveObjectType, ContentEventType, type ContentImportedEvent, EventNamespace } from '@sdk';
import { serialQueue } from '@sdk/util/concurrency';
import { ImportPopoverComponent } from '@src/app/components/popups/import-popover/import-popover.component';
import { OF_PHONE } from '@src/app/close-overlays';
import { PageId } from '@src/app/constants';
import { FullStorageService } from '@src/app/start-up/full-storage.service';
import {
  ARCHIVE_SERVICE,
  CONTENT_SERVICE,
  EVENTS_BUS_SERVICE,
  PROFILE_SERVICE,
  STORAGE_SERVICE,
  TELEMETRY_SERVICE,
} from '@src/config/sdk-tokens';
import type { TextKey } from '@src/texts';
import { firstValueFrom, lastValueFrom } from 'rxjs';
import { Events } from '../events.service';
import { LoaderService, UNTIL_DONE } from '../loader.service';
import { PopoverService } from '../popover.service';
import { QuestionService } from '../question.service';
import { TextService } from '../text.service';
import { ToastService } from '../toast.service';
import { type ImportOutcome, outcomeOf } from './import-outcome';
import { LinksService } from './links.service';

/**
 * From an unknown sender these need a yes first. An unsupported extension needs no question, as
 * importArchive refuses it without reading the file.
 */
const TELEMETRY_ARCHIVES = ['psa', 'zip'];
/** The file goes with the answer, so only the user closes the question: no link that she opens, and no session that ends. */
const UNTIL_ANSWERED = { backdropDismiss: false, cssClass: `qv-popover ${OF_PHONE}` };

/** Or it would change sides among right-to-left words. */
const isolated = (name = '') => `\u2068${name}\u2069`;

/** Imports a file that another app has handed over, by its extension. The device's copy goes, however that ends. */
@Injectable({ providedIn: 'root' })
export class SplashscreenImportActionHandlerDelegate {
  private readonly archives = inject(ARCHIVE_SERVICE);
  private readonly contents = inject(CONTENT_SERVICE);
  private readonly profiles = inject(PROFILE_SERVICE);
  private readonly sdkEvents = inject(EVENTS_BUS_SERVICE);
  private readonly storage = inject(STORAGE_SERVICE);
  private readonly telemetry = inject(TELEMETRY_SERVICE);
  private readonly texts = inject(TextService);
  private readonly toasts = inject(ToastService);
  private readonly events = inject(Events);
  private readonly fullStorage = inject(FullStorageService);
  private readonly links = inject(LinksService);
  private readonly loaders = inject(LoaderService);
  private readonly popovers = inject(PopoverService);
  private readonly questions = inject(QuestionService);

  /** One popover at a time. */
  private readonly inTurn = serialQueue();
  /**
   * Separate from inTurn, so that a package's open question doesn't hold up an archive.
   */
  private readonly unaskedInTurn = serialQueue();

  /**
   * Never rejects, and waits for no import: a link that comes meanwhile opens at once. A package is the user's to load, and
   * so is an archive from an unknown sender, which may be any web page, or one that replaces results.
   */
  async onAction({ filePath, hasNoRoom, isSenderUnknown }: Received & { isSenderUnknown?: boolean }): Promise<void> {
    const fileUrl = `file://${filePath}`;
    const extension = fileUrl.slice(fileUrl.lastIndexOf('.') + 1);
    const offer = (ask: () => Promise<void>) => void this.inTurn(() => this.useUp(filePath, ask));
    const load = async () => this.toasts.showToast(await this.covered(this.importArchive(extension, fileUrl)));
    // Comes before the extension is looked at: nothing is imported, but useUp still finishes the
    // file.
    if (hasNoRoom) await this.useUp(filePath, async () => void this.fullStorage.tell());
    else if (extension === 'vkar') offer(() => this.offerPackage(fileUrl, originalOf(filePath)));
    else if (extension === 'vkpr')
      void this.unaskedInTurn(() => this.useUp(filePath, () => this.importUsers(fileUrl, isSenderUnknown)));
    else if (isSenderUnknown && TELEMETRY_ARCHIVES.includes(extension))
      offer(async () => void ((await this.isAccepted(fileUrl)) && (await load())));
    else void this.unaskedInTurn(() => this.useUp(filePath, load));
  }

  /**
   * Errors of the work stop here, so finishFile is reached after a failure too, and a failed file
   * doesn't reject into its queue.
   */
  private async useUp(filePath: string, work: () => Promise<void>): Promise<void> {
    try {
      await work();
    } catch (error) {
      console.error('A file was not imported', error);
      // A full phone has its own notice, which takes the place of the general toast.
      if (error instanceof FileError && error.code === 'QUOTA') void this.fullStorage.tell();
      else this.toasts.showToast('CONTENT_IMPORTED_FAILED');
    }
    await finishFile(filePath);
  }

  /** A class with all its results takes a while. */
  private covered<T>(work: Promise<T>): Promise<T> {
    return this.loaders.withLoader(work, UNTIL_DONE);
  }

  /** Answers what to tell the user. */
  private async importArchive(extension: string, sourceFilePath: string): Promise<TextKey> {
    switch (extension) {
      case 'psa':
        // A falsy answer is a failure without an error. A rejection goes on to useUp, which tells
        // the user.
        if (await firstValueFrom(this.telemetry.importTelemetry({ sourceFilePath }))) break;
        return 'CONTENT_IMPORTED_FAILED';
      case 'zip': {
        const objects = [{ type: ArchiveObjectType.TELEMETRY }];
        // lastValueFrom waits until the stream completes, where firstValueFrom would go on at its
        // first value.
        await lastValueFrom(this.archives.import({ objects, filePath: sourceFilePath }));
        break;
      }
      default:
        return 'INVALID_FORMAT';
    }
    // The two supported formats get here by their breaks, so a refused archive announces no
    // update.
    this.events.publish('savedResources:update', { update: true });
    return 'CONTENT_IMPORTED';
  }

  private async importUsers(sourceFilePath: string, isSenderUnknown?: boolean): Promise<void> {
    // The preview tells whose results would change before the import starts. It has a loader of
    // its own, so that none lies over the question that may follow.
    const { changed, hasNews } = await this.covered(firstValueFrom(this.profiles.previewImport({ sourceFilePath })));
    // From a known sender, an empty `changed` means that the import starts at once, and a single
    // changed pupil is enough for the question.
    if ((isSenderUnknown || changed.length) && !(await this.isAccepted(sourceFilePath, changed))) return;
    await this.covered(firstValueFrom(this.profiles.importProfile({ sourceFilePath })));
    this.events.publish('users:imported');
    this.toasts.showToast(hasNews ? 'CONTENT_IMPORTED' : 'FILE_HAS_NO_NEWS');
  }

  /** Asks whether to load an archive, and names the pupils whose results it would replace. */
  private async isAccepted(sourceFilePath: string, pupils: string[] = []): Promise<boolean> {
    const title = ['FILE_NAME', isolated(sourceFilePath.split('/').pop())] as const;
    const text = pupils.length ? (['FILE_CHANGES_RESULTS', pupils.map(isolated).join(', ')] as const) : undefined;
    const question = { heading: 'LOAD_FILE', title, text, yes: 'LOAD', no: 'CANCEL' } as const;
    const { closed } = await this.popovers.openUnasked(() => this.questions.show(question, UNTIL_ANSWERED));
    // Closing without an answer gives undefined and counts as a no.
    return !!(await closed);
  }

  /**
   * Shows the preview and imports on a tap on Load. The popover stays open during the import, so
   * its `closed` can't report that tap; a second promise does.
   */
  private async offerPackage(sourceFilePath: string, original?: Original): Promise<void> {
    const { size } = await files.getMetadata(sourceFilePath);
    const preview = await firstValueFrom(this.contents.previewVkar(sourceFilePath));
    // The promise's executor runs at once, so this is assigned before the inputs read it, which is
    // what the exclamation mark tells the compiler.
    let onLoadClicked!: () => void;
    const loadClicked = new Promise<'load'>((resolve) => (onLoadClicked = () => resolve('load')));
    const inputs = {
      filename: sourceFilePath.split('/').pop(),
      size,
      sourceFilePath,
      preview,
      onLoadClicked,
      askToDelete: original && (async () => (await original.requestPermission({ mode: 'readwrite' })) === 'granted'),
    };
    const popover = await this.popovers.openUnasked(() =>
      this.popovers.showPopover(ImportPopoverComponent, inputs, UNTIL_ANSWERED),
    );
    // If the popover closes before the tap, nothing is imported, and useUp finishes the file.
    if ((await Promise.race([loadClicked, popover.closed])) !== 'load') return;

    // It closes by itself only when the import comes to its end.
    const { hasNoRoom, ...outcome } = await this.importPackage(sourceFilePath).finally(() => popover.dismiss());
    const { text, fields, code, contentId, isWhole } = outcome;
    // Some outcomes have no code, such as a package that needs a newer app, and go unreported.
    if (code) this.generateImportErrorTelemetry(code);
    // The user is told of a full phone as with every download.
    if (!hasNoRoom) this.toasts.showToast(this.texts.translateMessage(text, fields));
    // A refused package, or one that brought nothing, has no content to open, and its original
    // stays.
    if (!contentId) return;
    // Without an answer the user has closed it, and gone on to something else.
    const answer = await popover.closed;
    // The ticked box isn't enough: a package with damaged parts or an outdated one keeps its
    // original. If the deletion fails, the content opens all the same.
    if (answer?.isDeleteChecked && isWhole)
      await original?.remove().catch((error) => console.warn('A file was not deleted', error));
    if (answer) await this.links.navigateContent(contentId);
  }

  private async importPackage(sourceFilePath: string): Promise<ImportOutcome & { hasNoRoom: boolean }> {
    // Checked before subscribing, so that the error leaves no subscription behind.
    const destinationFolder = this.storage.getStorageDestinationDirectoryPath();
    if (!destinationFolder) throw new Error("The chosen storage isn't there.");
    let end: ContentImportedEvent['payload'];
    let hasNoRoom = false;
    // Subscribed before the import starts, so that none of its events is missed.
    const listening = this.sdkEvents
      .events<ContentImportedEvent>(EventNamespace.CONTENT)
      .subscribe(({ type, payload }) => {
        // The same bus carries the events of other imports, and the path tells them apart.
        if (payload?.sourceFilePath !== sourceFilePath) return;
        if (type === ContentEventType.IMPORT_COMPLETED) end = payload;
        // Once true it stays true, whatever events follow.
        hasNoRoom ||= type === ContentEventType.IMPORT_OUT_OF_SPACE;
      });
    const request = { isChildContent: false, destinationFolder, sourceFilePath, correlationData: [] };
    // The subscription ends with the import, failed or not; what `end` and hasNoRoom hold by then
    // is what counts.
    const responses = await firstValueFrom(this.contents.importVkar(request)).finally(() => listening.unsubscribe());
    return { ...outcomeOf(responses, end), hasNoRoom };
  }

  private generateImportErrorTelemetry(errorCode: string): void {
    const record = { errorCode, errorType: 'mobile-app', stacktrace: errorCode, pageId: PageId.HOME };
    // Not awaited: a report that can't be stored is logged and doesn't disturb the import.
    firstValueFrom(this.telemetry.error(record)).catch((error) => console.warn(error));
  }
}
