/*
 * Looks up a scanned code when the component starts, then opens its single item, shows a list, or
 * leads the user back with a message. Automatic and tapped openings both go through checkParent,
 * which reads the textbook or the item, starts a missing download and hands over to the opener.
 * The user can leave during any of these waits, so the steps ask isWanted or isShown again before
 * they act on the screen. The correlation list grows along the way and goes with each opening, so
 * a tap is recorded before the list is read.
 */
import { ChangeDetectionStrategy, Component, inject, input, type OnInit, signal } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { type ContentData, type CorrelationData, type PageSection } from '@sdk';
import { Environment, InteractSubtype, InteractType, PageId } from '@src/app/constants';
import { CONTENT_SERVICE } from '@src/config/sdk-tokens';
import { FileSizePipe } from '@src/pipes/file-size.pipe';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { CardPictureService } from '@src/services/content/card-picture.service';
import { LoaderService } from '@src/services/loader.service';
import { NavigationService } from '@src/services/navigation.service';
import { NetworkService } from '@src/services/network.service';
import { ScanAlertsService } from '@src/services/scan/scan-alerts.service';
import { ToastService } from '@src/services/toast.service';
import { oneAtATime } from '@src/util/one-at-a-time';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { shortName } from '@src/util/short-name';
import { LibraryCardComponent } from '@widgets/cards/library-card.component';
import { LibraryCardTypes } from '@widgets/index';
import { addIcons } from 'ionicons';
import { albums } from 'ionicons/icons';
import { firstValueFrom } from 'rxjs';
import type { SearchNavState } from '../nav-state';
import { type CodeOpening, type ResultList, ResultOpener } from '../result-opener';
import { ResultPlaceholdersComponent } from '../result-placeholders.component';
import { SearchTelemetry } from '../search-telemetry';
import { SearchVisit } from '../search-visit';
import { codeEntries, type CodeEntry, type CodeResult, onlyResult } from './code-entries';
import { CodeLookUpService } from './code-look-up.service';
import { ParentImportService } from './parent-import.service';
import { ProfileCompletionService } from './profile-completion.service';

// Registers the icon under its name when the module loads, before a template asks for it.
addIcons({ albums });

/** What a printed code leads to. A single item opens by itself, in the place of this list. */
@Component({
  selector: 'app-code-results',
  imports: [FileSizePipe, IonIcon, LibraryCardComponent, ResultPlaceholdersComponent, TranslatePipe],
  templateUrl: './code-results.component.html',
  styleUrl: './code-results.component.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class CodeResultsComponent implements OnInit {
  /**
   * A required input throws when it is read before it is bound, so the lookup starts in ngOnInit
   * and not in the constructor.
   */
  readonly state = input.required<SearchNavState>();
  /**
   * Begins with what the screen was given, then gains the id of the server's answer and is
   * replaced at each recorded tap. Arrays are replaced, not changed, so a list handed out earlier
   * stays as it was.
   */
  readonly corRelationList = signal<CorrelationData[]>([]);

  private readonly contents = inject(CONTENT_SERVICE);
  private readonly loaders = inject(LoaderService);
  private readonly network = inject(NetworkService);
  private readonly scanAlerts = inject(ScanAlertsService);
  private readonly toasts = inject(ToastService);
  private readonly lookUp = inject(CodeLookUpService);
  private readonly navigation = inject(NavigationService);
  private readonly opener = inject(ResultOpener);
  private readonly parentImport = inject(ParentImportService);
  private readonly pictures = inject(CardPictureService);
  private readonly profileCompletion = inject(ProfileCompletionService);
  private readonly isShown = inject(SearchVisit).isShown;
  private readonly telemetry = screenTelemetry(PageId.SEARCH, Environment.HOME);
  private readonly searchTelemetry = inject(SearchTelemetry);

  /** Absent while the code is looked up. */
  protected readonly displayZorvCodeResult = signal<CodeEntry[] | undefined>(undefined);
  protected readonly cardType = LibraryCardTypes.QRCODE_RESULT;
  protected readonly shortName = shortName;

  /** The page is on its way out, and doesn't know it yet. */
  private hasEnded = false;

  ngOnInit(): void {
    this.corRelationList.set(this.state().corRelation ?? []);
    void this.getContentForZorvCode();
  }

  /** To be called when the user leaves. */
  endScan(): void {
    // The END is recorded once, though leaveUnlinked ends the scan itself and leaving the page may
    // then call this again.
    if (!this.hasEnded) this.searchTelemetry.scanEnded(this.corRelationList());
    this.hasEnded = true;
  }

  protected pictureOf({ appIcon, courseLogoUrl }: ContentData): string {
    // A code's results don't say whether they are on the device: offline, those that are listed mostly are.
    return this.pictures.of({ appIcon, courseLogoUrl, isAvailableLocally: true });
  }

  protected readonly openContent = oneAtATime(async (result: CodeResult, isCourse: boolean) => {
    // A tap shows that the user is on the list again. If the flag stayed set from an earlier
    // leave, isWanted would be false and nothing would open.
    this.hasEnded = false;
    this.recordTap(result);
    if (isCourse) return this.opener.checkRetiredOpenBatch(result.content, this.list());
    // Read after recordTap, so that it carries the correlation which that tap has added.
    const list = this.list();
    let isCalledOff = false;
    // Called again at each check, so it sees a step back that comes while the opening is running.
    const isWanted = () => !isCalledOff && list.isWanted();
    const opening = this.checkParent(result, {}, { ...list, isWanted });
    // checkParent answers true or false, so undefined can only mean that the user went back. The
    // opening isn't stopped by this; it ends by itself at its next check of isWanted.
    isCalledOff = (await this.loaders.untilBack(opening)) === undefined;
  });

  private async getContentForZorvCode(): Promise<void> {
    // A failure becomes undefined, which keeps it apart from an empty list: that one means the
    // lookup worked and nothing is linked.
    const sections = await this.lookUp
      .sectionsOf(this.state().zorvCode ?? '')
      .catch((error) => void console.error('A code was not looked up', error));
    // After the scan has ended, a late answer must neither show a message nor navigate.
    if (this.hasEnded) return;
    if (sections) return this.processZorvCodeResult(sections);
    // The page is hidden behind another. An empty list ends the waiting state for when the user
    // returns, while a toast or a step back would hit the screen in front.
    if (!this.isShown()) return this.displayZorvCodeResult.set([]);
    this.toasts.showToast(this.isOnline() ? 'SOMETHING_WENT_WRONG' : 'ERROR_OFFLINE_MODE');
    await this.navigation.back();
  }

  private async processZorvCodeResult(sections: PageSection[]): Promise<void> {
    // The id of the answer joins the correlation before anything is opened, so that the opened
    // screen gets it too.
    if (sections.length) this.corRelationList.update((list) => [...list, { id: sections[0].resmsgId, type: 'API' }]);
    // One event for each section, also for one with no contents, and even when the page is hidden.
    for (const { contents = [] } of sections) this.recordFound(contents.length);
    const entries = codeEntries(sections);
    // When hidden, this goes on instead and sets the empty list, as leaving would move the user
    // away from another screen.
    if (!entries.length && this.isShown()) return this.leaveUnlinked();

    const only = onlyResult(sections);
    if (only && this.isShown()) {
      // An item without a single textbook of its own is recorded as if it had been tapped. This
      // comes before checkParent, whose default list is read at the call and so includes it.
      if (!only.textbook) this.recordTap(only);
      const { source, shouldGenerateEndTelemetry } = this.state();
      const scan = { source, shouldGenerateEndTelemetry };
      // The item replaces this page, so the details of the scan go along with it. If it doesn't
      // open, the list is shown after all, and the user can try again by a tap.
      if (await this.checkParent(only, { replace: true, isSingleContent: !only.textbook, scan })) return;
    }
    this.displayZorvCodeResult.set(entries);
  }

  private async leaveUnlinked(): Promise<void> {
    // Ends the scan before going back, so that its END comes ahead of the impression and the later
    // leave records no second one.
    this.endScan();
    this.telemetry.viewed({ pageId: PageId.ZORV_NOT_LINKED });
    // Awaited, so that the alert appears over the screen that the user returns to.
    await this.navigation.back();
    await this.scanAlerts.showContentComingSoonAlert(this.state().source);
  }

  /** Opens a result, and answers whether it did. Its textbook is downloaded meanwhile, and completes the profile. */
  private async checkParent(
    { content, textbook }: CodeResult,
    opening: CodeOpening,
    list = this.list(),
  ): Promise<boolean> {
    // The details are read for the book, not for the item in it: for 'science6-2' in 'science6'
    // the request is for 'science6'. Without a book the item stands in for it.
    const parentContent = textbook ?? content;
    const contentId = parentContent.identifier;
    try {
      const { isAvailableLocally, contentData } = await firstValueFrom(this.contents.getContentDetails({ contentId }));
      // The user may have left during the request; no download should start then.
      if (!list.isWanted()) return false;
      // Not awaited: the result opens while its book is still downloading.
      if (!isAvailableLocally) void this.parentImport.downloadParentContent(contentId, list.corRelation, list.source);
      // A book that is already on the device leaves the profile as it is, and isProfileUpdated is
      // false.
      const isProfileUpdated = !isAvailableLocally && (await this.profileCompletion.checkProfileData(contentData));
      // Checking the profile takes time too, so the question is asked once more, right before the
      // screen changes.
      if (!list.isWanted()) return false;
      const outcome = { parentContent, isAvailableLocally, isProfileUpdated };
      await this.opener.showContentDetails(content, list, { ...opening, ...outcome });
      return true;
    } catch (error) {
      console.error('The result of a code was not opened', error);
      const text = this.network.readFailure(error, 'ERROR_OFFLINE_MODE', 'ERROR_CONTENT_NOT_AVAILABLE');
      // Someone who has left or gone back gets no message, only the entry in the console.
      if (list.isWanted()) this.toasts.showToast(text);
      return false;
    }
  }

  private recordTap({ content, position }: CodeResult): void {
    // The opener records the event and returns the correlation list to go on with, which replaces
    // the one held here.
    this.corRelationList.set(this.opener.generateInteractEvent(content, position, this.list()));
  }

  private recordFound(count: number): void {
    // Only an absent source falls back to the search page.
    const { source = PageId.SEARCH, zorvCode } = this.state();
    this.telemetry.interact(InteractType.OTHER, InteractSubtype.ZORV_SEARCH_RESULT_FOUND, {
      // The reports know this event by the page of the scan, in the place of an environment.
      env: source as string as Environment,
      values: { networkAvailable: this.isOnline() ? 'Y' : 'N', scannedData: zorvCode, count },
    });
  }

  private list(): ResultList {
    // A function and not a value, because the answer can change during an opening. The correlation
    // list beside it is fixed at the time of the call.
    const isWanted = () => this.isShown() && !this.hasEnded;
    return { source: this.state().source, corRelation: this.corRelationList(), isZorvCodeSearch: true, isWanted };
  }

  private isOnline(): boolean {
    return this.network.networkInfo().isNetworkAvailable;
  }
}
