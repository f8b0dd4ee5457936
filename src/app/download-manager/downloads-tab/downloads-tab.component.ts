/*
 * Keeps the ticked identifiers over a list that the parent supplies, and derives from them the
 * contents, the buttons and the measured summary that the selection bar shows. The bar's answers
 * come back through answerBar; a delete is confirmed first and then emitted, as is one that starts
 * from a single card. The component changes neither the list nor the sort order itself: it emits
 * both wishes and waits for new inputs.
 */
import { NgTemplateOutlet } from '@angular/common';
import {
  ChangeDetectionStrategy,
  Component,
  computed,
  effect,
  inject,
  input,
  linkedSignal,
  output,
  signal,
} from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { type Content, type ContentDelete, TelemetryObject } from '@sdk';
import type { SelectedContents } from '@src/app/components/popups/qv-generic-popover/qv-generic-popover.component';
import {
  ActionButtonType,
  ContentType,
  CorReleationDataType,
  Environment,
  InteractSubtype,
  MenuOverflow,
  MimeType,
  PageId,
} from '@src/app/constants';
import { OverflowMenuComponent } from '@src/app/profile/overflow-menu/overflow-menu.component';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { ContentDeleteHandler } from '@src/services/content/content-delete-handler';
import { NavigationService } from '@src/services/navigation.service';
import { PopoverService } from '@src/services/popover.service';
import { QuestionService } from '@src/services/question.service';
import { ContentUtil } from '@src/util/content-util';
import { detailsRouteOf } from '@src/util/details-route';
import { fileSizeText } from '@src/util/file-size';
import { newestOnly } from '@src/util/newest-only';
import { oneAtATime } from '@src/util/one-at-a-time';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { CardGroupDirective, InGroupsPipe } from '@widgets/layouts/card-groups';
import { addIcons } from 'ionicons';
import { chevronDown } from 'ionicons/icons';
import { DownloadCardComponent } from './download-card/download-card.component';
import { type BarAnswer, SelectionBar } from './selection-bar';

// Registers the icon as the module loads, so that an ion-icon can find it by name.
addIcons({ chevronDown });

export type DownloadsSortOption = (typeof MenuOverflow.DOWNLOAD_FILTERS)[number];

/**
 * The info is measured before the question is asked, while the contents of a bulk deletion are
 * read after the answer. If the list changes in between, count the requests and not the info.
 */
export interface DownloadsDeleteEvent {
  selectedContentsInfo: SelectedContents;
  selectedContents: ContentDelete[];
}

/** The list of what is on the device, and the user's selection in it. Loading and deleting are the page's. */
@Component({
  selector: 'app-downloads-tab',
  imports: [CardGroupDirective, DownloadCardComponent, InGroupsPipe, IonIcon, NgTemplateOutlet, TranslatePipe],
  templateUrl: './downloads-tab.component.html',
  styleUrl: './downloads-tab.component.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class DownloadsTabComponent {
  private readonly deletion = inject(ContentDeleteHandler);
  private readonly navigation = inject(NavigationService);
  private readonly popovers = inject(PopoverService);
  private readonly questions = inject(QuestionService);
  private readonly telemetry = screenTelemetry(PageId.DOWNLOADS, Environment.DOWNLOADS);

  readonly downloadedContents = input<readonly Content[]>([]);
  readonly selectedFilter = input<DownloadsSortOption>(MenuOverflow.DOWNLOAD_FILTERS[0]);
  /** Behind another page the selection stays, but its bar goes. */
  readonly isInFront = input(true);

  readonly deleteContents = output<DownloadsDeleteEvent>();
  readonly sortCriteriaChanged = output<{ content: string; selectedItem: DownloadsSortOption }>();

  /** Kept by identifier: the list is replaced whenever a download ends. */
  protected readonly selectedIds = linkedSignal<readonly Content[], ReadonlySet<string>>({
    source: this.downloadedContents,
    // On the first run there is no earlier value, so nothing is ticked. Later only ids that are
    // still listed survive: with a and b ticked, a new list of b and c leaves just b.
    computation: (contents, before) => new Set(idsOf(contents).filter((id) => before?.value.has(id))),
  });
  /**
   * Looked up in the present list each time, so these are the current objects, in list order and
   * not in the order of ticking.
   */
  private readonly selected = computed(() => {
    const ids = this.selectedIds();
    return this.downloadedContents().filter(({ identifier }) => ids.has(identifier));
  });
  /**
   * Set while a bulk deletion is being confirmed. It takes the bar away without touching the
   * selection, which the deletion still needs.
   */
  private readonly isConfirming = signal(false);
  protected readonly showDeleteButton = computed(() => !this.selected().length);
  /**
   * With 3 of 5 ticked there is still something to add, so it is true; with all 5 ticked it is
   * false.
   */
  protected readonly showSelectAll = computed(
    () => this.showDeleteButton() || this.selected().length < this.downloadedContents().length,
  );

  /** Of the selection. While a new one is measured, that of the last stands. */
  private readonly summary = signal<SelectedContents | undefined>(undefined);

  constructor() {
    const beginMeasuring = newestOnly();
    effect(() => {
      const selected = this.selected();
      // Measurements may finish out of order, and a slow one for an earlier selection must not
      // replace a newer summary. This runs before the check for an empty selection, so that
      // dropping the selection also outdates a measurement under way; otherwise its result would
      // bring the old summary back.
      const isOutdated = beginMeasuring();
      if (!selected.length) this.summary.set(undefined);
      else void this.summarise(selected).then((summary) => isOutdated() || this.summary.set(summary));
    });
    const isBarWanted = computed(() => this.isInFront() && !this.showDeleteButton() && !this.isConfirming());
    // Made in the constructor because it calls inject and effect, which need an injection context.
    // An undefined summary makes it close, so the bar also waits for the first measurement.
    new SelectionBar(
      computed(() => (isBarWanted() ? this.summary() : undefined)),
      (answer) => this.answerBar(answer),
    );
  }

  /** Does nothing when nothing is selected. */
  unSelectAllContents(): void {
    if (!this.selectedIds().size) return;
    this.telemetry.touched(InteractSubtype.UNSELECT_ALL_CLICKED);
    this.selectedIds.set(new Set());
  }

  protected selectAllContents(): void {
    this.telemetry.touched(InteractSubtype.SELECT_ALL_CLICKED);
    this.selectedIds.set(new Set(idsOf(this.downloadedContents())));
  }

  protected toggleContentSelect({ identifier }: Content): void {
    // A copy, since a signal compares by reference and would not notice a change inside the same
    // set.
    const ids = new Set(this.selectedIds());
    if (!ids.delete(identifier)) ids.add(identifier);
    // When the last tick goes, the signal is left as it is, so that dropSelection still finds one
    // id in it. With an empty set stored first, it would return early and report nothing.
    if (ids.size) this.selectedIds.set(ids);
    else this.dropSelection();
  }

  /** Ends the selection without a decision. */
  protected dropSelection(): void {
    if (!this.selectedIds().size) return;
    this.unSelectAllContents();
    this.telemetry.touched(InteractSubtype.POPUP_DISMISSED, { pageId: PageId.BULK_DELETE_POPUP });
  }

  /**
   * Concerns the tapped card alone: the ticks of other cards are neither included nor cleared.
   */
  protected readonly showDeletePopup = oneAtATime(async (content: Content) => {
    this.telemetry.touched(InteractSubtype.DELETE_CLICKED);
    const summary = await this.summarise([content]);
    if (await this.confirm(summary, content)) this.deleteContent([content], summary);
  });

  protected readonly showSortOptions = oneAtATime(async (event: Event) => {
    this.telemetry.touched(InteractSubtype.SORT_OPTION_CLICKED);
    const list = MenuOverflow.DOWNLOAD_FILTERS;
    const options = { event, cssClass: 'download-popover' };
    const choice = await this.popovers.openPopover(OverflowMenuComponent, { list }, options);
    // Closing the menu without a choice keeps the selection. Choosing the present order again
    // emits nothing, but drops the selection like any other choice.
    if (!choice) return;
    const selectedItem = choice.selectedItem as DownloadsSortOption;
    if (selectedItem !== this.selectedFilter()) this.sortCriteriaChanged.emit({ ...choice, selectedItem });
    this.dropSelection();
  });

  protected readonly navigateToDetailsPage = oneAtATime(async (content: Content) => {
    const { identifier, mimeType, contentData } = content;
    // A tap on a ticked card does nothing. While only other cards are ticked, the tap is reported
    // but opens no page; the details open only when the selection is empty.
    if (this.selectedIds().has(identifier)) return;
    // A collection is reported under its own content type, or an empty one if it has none;
    // everything else counts as a resource.
    const type = mimeType === MimeType.COLLECTION ? (contentData.contentType ?? '') : ContentType.RESOURCE;
    this.telemetry.touched(InteractSubtype.CONTENT_CLICKED, {
      object: new TelemetryObject(identifier, type, String(contentData.pkgVersion ?? '')),
      rollup: ContentUtil.generateRollUp(undefined, identifier),
      correlation: [{ id: CorReleationDataType.DOWNLOADS, type: CorReleationDataType.SECTION }],
    });
    if (!this.selectedIds().size) await this.navigation.open(detailsRouteOf(content), { content });
  });

  private answerBar(answer: BarAnswer): void {
    // Leaves before the button telemetry, because no button was pressed. 'cancel' goes on and is
    // reported twice, as an unselect and as a negative button.
    if (answer === 'back') return this.dropSelection();
    if (answer === 'cancel') this.unSelectAllContents();
    const values = { type: answer === 'delete' ? ActionButtonType.POSITIVE : ActionButtonType.NEGATIVE };
    this.telemetry.touched(InteractSubtype.ACTION_BUTTON_CLICKED, { pageId: PageId.BULK_DELETE_POPUP, values });
    if (answer === 'delete') void this.deleteAllContents();
  }

  private async deleteAllContents(): Promise<void> {
    // Set before the first await, so that the bar goes as soon as Delete is tapped.
    this.isConfirming.set(true);
    const summary = await this.summarise(this.selected());
    // The selection is read again after the answer, because contents may have left the list while
    // the question was open. If none remains, nothing is emitted. The emit must come before the
    // selection is cleared, as it reads from it.
    if ((await this.confirm(summary)) && this.selected().length) this.deleteContent(this.selected(), summary);
    this.unSelectAllContents();
    // Last on purpose: with the selection still in place, the bar would come up again. A refusal
    // ends the selection as well.
    this.isConfirming.set(false);
  }

  /** Asks about one content, or else about the selection. */
  private async confirm({ totalSize }: SelectedContents, content?: Content): Promise<boolean> {
    const single = PageId.SINGLE_DELETE_CONFIRMATION_POPUP;
    const pageId = content ? single : PageId.BULK_DELETE_CONFIRMATION_POPUP;
    this.telemetry.viewed({ pageId });
    const warning = content ? 'DELETE_CONTENT_WARNING' : 'DELETE_ALL_CONTENT_WARNING';
    const answer = await this.questions.ask({
      heading: 'DELETE_CONTENT',
      title: warning,
      text: ['DELETE_CONTENT_SIZE', { content_size: fileSizeText(totalSize) }],
      tone: 'danger',
      yes: 'REMOVE',
    });
    // A truthy answer is consent. Of the others, false is reported as a close and anything else as
    // a tap outside.
    if (answer) {
      const object = content && ContentUtil.getTelemetryObject(content);
      const values = { type: ActionButtonType.POSITIVE };
      this.telemetry.touched(InteractSubtype.ACTION_BUTTON_CLICKED, { pageId, object, values });
      return true;
    }
    // Reports know both kinds of question under the id of the single one.
    const subtype = answer === false ? InteractSubtype.CLOSE_CLICKED : InteractSubtype.OUTSIDE_POPUP_AREA_CLICKED;
    this.telemetry.touched(subtype, { pageId: single });
    return false;
  }

  private deleteContent(contents: Content[], selectedContentsInfo: SelectedContents): void {
    this.deleteContents.emit({ selectedContentsInfo, selectedContents: requestsFor(contents) });
  }

  /** Books that share lessons free more together than each alone. */
  private async summarise(contents: Content[]): Promise<SelectedContents> {
    const sum = () => contents.reduce((total, { sizeOnDevice }) => total + sizeOnDevice, 0);
    // The sum is the fallback when measuring yields null or undefined, and it can't see what
    // contents share: sizes of 30 and 20 simply give 50. A measured 0 is kept, since ?? doesn't
    // replace it.
    const totalSize = (await this.deletion.measure(requestsFor(contents))) ?? sum();
    return { count: contents.length, totalSize };
  }
}

const idsOf = (contents: readonly Content[]) => contents.map(({ identifier }) => identifier);

const requestsFor = (contents: Content[]): ContentDelete[] =>
  idsOf(contents).map((contentId) => ({ contentId, isChildContent: false }));
