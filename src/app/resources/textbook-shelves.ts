/*
 * Searches the server for textbooks and shapes the answer into titled rows of cards. The medium
 * and class in use are set either from the profile, by getPopularContent, or by a tapped pill, by
 * way of choose; both paths end in getGroupByPage, which builds the request from them and stores
 * the sections. The public lists are computed from those sections, the category terms and the
 * identifiers found on the device, so a change in one of them shows without a new search. Names
 * stay untranslated in the state and in requests, and are translated only as labels.
 */
import { computed, inject, Injectable, signal } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import {
  type CategoryTerm,
  type ContentData,
  type ContentSearchCriteria,
  type ContentsGroupedByPageSection,
  FrameworkCategoryCode,
  SearchType,
  SortOrder,
} from '@sdk';
import { ContentType, Environment, InteractSubtype, InteractType, PageId, Search } from '@src/app/constants';
import { CONTENT_SERVICE, FRAMEWORK_SERVICE, FRAMEWORK_UTIL_SERVICE } from '@src/config/sdk-tokens';
import { AppGlobalService } from '@src/services/app-global.service';
import { CardPictureService } from '@src/services/content/card-picture.service';
import { NetworkService } from '@src/services/network.service';
import { TextService } from '@src/services/text.service';
import { ToastService } from '@src/services/toast.service';
import { applyProfileFilter } from '@src/util/filter-util';
import { readTerms } from '@src/util/framework-categories';
import { newestOnly } from '@src/util/newest-only';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { whileShown } from '@src/util/while-shown';
import { firstValueFrom } from 'rxjs';

/**
 * What asCard makes of a textbook: the server's data with the local mark and the picture added.
 */
export type Textbook = ContentData & { isAvailableLocally: boolean; cardImg: string };
type Section = ContentsGroupedByPageSection['sections'][number];

const { BOARD, MEDIUM, GRADE_LEVEL, SUBJECT } = FrameworkCategoryCode;
/**
 * For comparing names only, never for display: ' Hindi ' and 'hindi' both give 'hindi'. A missing
 * name gives an empty string.
 */
const plain = (name = '') => name.trim().toLocaleLowerCase();

/** The textbooks of one medium and class by subject, and the mediums and classes to choose from. */
@Injectable()
export class TextbookShelves {
  private readonly contents = inject(CONTENT_SERVICE);
  private readonly frameworks = inject(FRAMEWORK_SERVICE);
  private readonly frameworkUtil = inject(FRAMEWORK_UTIL_SERVICE);
  private readonly appGlobal = inject(AppGlobalService);
  private readonly network = inject(NetworkService);
  private readonly texts = inject(TextService);
  private readonly toasts = inject(ToastService);
  private readonly pictures = inject(CardPictureService);
  private readonly language = inject(TranslateService).currentLang;
  private readonly telemetry = screenTelemetry(PageId.LIBRARY, Environment.HOME);
  /**
   * Needed for the error toast alone, which mustn't appear while another screen is in front.
   */
  private readonly isShown = whileShown();

  /** The names by which the server knows them, whatever language the pills are in. */
  readonly currentMedium = signal<string | undefined>(undefined);
  readonly currentGrade = signal<string | undefined>(undefined);
  /** What is on the device, by identifier. */
  readonly locallyDownloadResources = signal<ReadonlySet<string>>(new Set());
  /**
   * True before the first search has begun, so that the still empty sections aren't taken for a
   * result.
   */
  readonly searchApiLoader = signal(true);
  /** The server's textbooks are missing; those on the device are shown all the same. */
  readonly hasFailed = signal(false);

  /**
   * Keyed by category code. A category that hasn't been read has no key and counts as an empty
   * list.
   */
  private readonly terms = signal<Partial<Record<string, CategoryTerm[]>>>({});
  private readonly sections = signal<readonly Section[]>([]);
  /**
   * Separate from the one for the terms, so rereading the pills doesn't make a running search
   * outdated.
   */
  private readonly nextSearch = newestOnly();
  private readonly nextTerms = newestOnly();
  /**
   * The uid at the last search by profile; tapped pills are carried over only while it stays the
   * same.
   */
  private userOfChoice?: string;
  /** A pill was tapped since the profile last set them. */
  private hasChosen = false;
  private pageLoadedSuccess = false;

  /** The user's own medium stands first. */
  private readonly categoryMediums = computed(() => {
    // Without a medium in the profile this is an empty string, which matches no named term, so the
    // order stays as read.
    const own = plain(this.appGlobal.getCurrentUser()?.medium?.[0]);
    return inFront(this.terms()[MEDIUM] ?? [], [own], ({ name }) => plain(name));
  });
  private readonly categoryGradeLevels = computed(() => this.terms()[GRADE_LEVEL] ?? []);

  readonly categoryMediumNamesArray = computed(() => this.categoryMediums().map((term) => this.labelOf(term)));
  readonly categoryGradeLevelsArray = computed(() => this.categoryGradeLevels().map((term) => this.labelOf(term)));
  /**
   * An index into the same list that the labels are made from, so it fits the pill's position.
   * [-1] means that no pill is selected.
   */
  readonly mediumsSelected = computed(() => [
    this.categoryMediums().findIndex(({ name }) => plain(name) === plain(this.currentMedium())),
  ]);
  /**
   * Unlike mediums, classes are compared exactly, case and spaces included.
   */
  readonly classSelected = computed(() => [
    this.categoryGradeLevels().findIndex(({ name }) => name === this.currentGrade()),
  ]);

  /** The user's own subjects stand first. */
  readonly storyAndWorksheets = computed(() => {
    // The profile's subjects go through namesInProfile first, because the sections can only be
    // matched by name.
    const own = this.namesInProfile(SUBJECT, this.appGlobal.getCurrentUser()?.subject).map(plain);
    // Reads the device's identifiers through asCard, so a finished download marks its card without
    // another search.
    return inFront(this.sections(), own, ({ name }) => plain(name)).map((section) => ({
      name: this.titleOf(section),
      contents: section.contents.map((textbook) => this.asCard(textbook)),
    }));
  });

  /** Pills that can't be read stay as they are. */
  async getCategoryData(): Promise<void> {
    const isOutdated = this.nextTerms();
    const request = {
      frameworkId: this.appGlobal.getCurrentUser()?.syllabus?.[0],
      // Untranslated: the server finds no book by a translated name.
      language: '',
    };
    // Each category is stored as soon as it arrives, so a slow one doesn't hold up the others.
    const read = async (currentCategoryCode: string) => {
      const terms = await readTerms(this.frameworkUtil, { ...request, currentCategoryCode });
      // The other categories are copied over: the three reads finish in any order, and each may
      // replace only its own terms.
      if (!isOutdated()) this.terms.update((known) => ({ ...known, [currentCategoryCode]: terms }));
    };
    // allSettled and not all: one failed category leaves its old terms in place and doesn't reject
    // the whole call.
    await Promise.allSettled([MEDIUM, GRADE_LEVEL, SUBJECT].map(read));
  }

  /**
   * The index counts in the order of categoryMediums, with the user's own first, and must belong
   * to an existing pill.
   */
  mediumClickHandler(index: number): void {
    this.choose(this.currentMedium, this.categoryMediums()[index]!.name, InteractSubtype.MEDIUM_CLICKED);
  }

  classClickHandler(index: number): void {
    this.choose(this.currentGrade, this.categoryGradeLevels()[index]!.name, InteractSubtype.CLASS_CLICKED);
  }

  /** Searches again as long as the server hasn't answered. Who comes back from a book finds the pills as they were. */
  async loadUnlessComplete(): Promise<void> {
    // After a tap the pills themselves are searched by; going by the profile would undo the
    // choice.
    if (!this.pageLoadedSuccess) await (this.hasChosen ? this.getGroupByPage() : this.getPopularContent());
  }

  /** Searches by the profile. Where that says nothing, a pill that the same user has tapped holds. */
  getPopularContent(isAfterLanguageChange = false): Promise<void> {
    const { uid, medium, grade } = this.appGlobal.getCurrentUser() ?? {};
    // Compared before the next line overwrites the uid.
    const isSameUser = uid === this.userOfChoice;
    this.userOfChoice = uid;
    this.hasChosen = false;
    // If the profile names no medium, a tapped 'Hindi' stays for the same user and is cleared for
    // another one. If it names one, that wins in either case.
    this.currentMedium.update((tapped) => this.namesInProfile(MEDIUM, medium)[0] ?? (isSameUser ? tapped : undefined));
    this.currentGrade.update(
      (tapped) => this.namesInProfile(GRADE_LEVEL, grade)[0] ?? (isSameUser ? tapped : undefined),
    );
    return this.getGroupByPage(isAfterLanguageChange);
  }

  /** Searches by the pills as they are. */
  async getGroupByPage(isAfterLanguageChange = false): Promise<void> {
    // From here on an earlier search still under way is outdated, and its answer or error is
    // dropped.
    const isOutdated = this.nextSearch();
    // Emptied at once, so that books of the former class don't stand under the newly selected
    // pill.
    this.sections.set([]);
    this.searchApiLoader.set(true);
    this.hasFailed.set(false);
    try {
      const request = await this.request();
      this.announce(request);
      const { sections, isIncomplete } = await firstValueFrom(this.contents.searchContentGroupedByPageSection(request));
      // Leaves searchApiLoader on: it belongs to the newer search, which turns it off when it is
      // done. A finally block would turn it off too early.
      if (isOutdated()) return;
      this.sections.set(sections);
      this.hasFailed.set(!!isIncomplete);
      // An incomplete answer while offline is reported as loaded, without toast or error event,
      // though hasFailed stays set.
      if (isIncomplete && this.isOnline()) this.reportFailure(isAfterLanguageChange);
      else this.reportLoaded(request);
      // An incomplete answer leaves this false, so the next visit searches again.
      this.pageLoadedSuccess = !isIncomplete;
    } catch (error) {
      if (isOutdated()) return;
      console.error('The textbooks were not read', error);
      this.hasFailed.set(true);
      this.reportFailure(isAfterLanguageChange);
    }
    this.searchApiLoader.set(false);
  }

  /**
   * Serves both rows of pills, which is why the signal to change is passed in.
   */
  private choose(current: typeof this.currentGrade, name: string, subtype: InteractSubtype): void {
    const previousSelected = current();
    this.telemetry.touched(subtype, { values: { currentSelected: name, previousSelected } });
    // A tap on the selected pill is reported, but starts no search.
    if (plain(name) === plain(previousSelected)) return;
    // Must precede the search, which reads the signal for its request.
    current.set(name);
    this.hasChosen = true;
    void this.getGroupByPage();
  }

  private async request(): Promise<ContentSearchCriteria> {
    const [board] = this.namesInProfile(BOARD, this.appGlobal.getCurrentUser()?.board);
    // Read before the await below, so a pill tapped while the channel is being fetched can't get
    // into this request.
    const [medium, grade] = [this.currentMedium(), this.currentGrade()];
    // A board in the profile narrows the search by board, and the channel isn't asked for; without
    // one the active channel takes its place. A missing medium or grade adds no key at all.
    return {
      searchType: SearchType.SEARCH,
      ...(board ? { board: [board] } : { channel: [await firstValueFrom(this.frameworks.getActiveChannelId())] }),
      ...(medium && { medium: [medium] }),
      ...(grade && { grade: [grade] }),
      mode: 'hard',
      facets: [...Search.FACETS_QRX],
      contentTypes: [ContentType.TEXTBOOK],
      sortCriteria: [{ sortAttribute: 'name', sortOrder: SortOrder.ASC }],
    };
  }

  private namesInProfile(category: string, codes: string[] = []): string[] {
    return applyProfileFilter(this.appGlobal, codes, undefined, category) ?? [];
  }

  /**
   * The plain name serves where there is no language or no translation.
   */
  private labelOf({ name, translations }: CategoryTerm): string {
    return this.language() && translations ? this.texts.getTranslatedValue(translations, name) : name;
  }

  /**
   * Until the subject terms are read, or where none matches, the title is the server's own name
   * for the section.
   */
  private titleOf({ name }: Section): string {
    const term = this.terms()[SUBJECT]?.find((each) => plain(each.name) === plain(name));
    return term ? this.labelOf(term) : name;
  }

  private asCard(textbook: ContentData): Textbook {
    // Marked first, because the picture is chosen from the marked textbook.
    const marked = { ...textbook, isAvailableLocally: this.locallyDownloadResources().has(textbook.identifier) };
    return { ...marked, cardImg: this.pictures.of(marked) };
  }

  private isOnline(): boolean {
    return this.network.networkInfo().isNetworkAvailable;
  }

  private announce(pageReq: ContentSearchCriteria): void {
    const { board, medium = '', grade = '' } = pageReq;
    // The lists turn into text inside the template: ['Board A'], ['English'] and ['Class 4'] give
    // 'Board A, English Medium, Class 4'.
    this.appGlobal.setSelectedBoardMediumGrade(`${board ? `${board}, ` : ''}${medium} Medium, ${grade}`);
    this.telemetry.interact(InteractType.OTHER, InteractSubtype.RESOURCE_PAGE_REQUEST, { values: { pageReq } });
  }

  private reportLoaded({ board, medium, grade }: ContentSearchCriteria): void {
    // Taken from the signal, so the sections must be set before this is called.
    const sections = this.sections();
    // Maps each section's name to its number of books, such as { Science: 2 }, with the board,
    // medium and class beside them. With no sections it stays empty, as spreading 0 adds nothing.
    const pageRes = {
      ...Object.fromEntries(sections.map(({ name, contents }) => [name, contents.length])),
      ...(sections.length && { board: board?.[0] ?? '', medium: medium?.[0], grade: grade?.[0] }),
    };
    this.telemetry.interact(InteractType.OTHER, InteractSubtype.RESOURCE_PAGE_LOADED, { values: { pageRes } });
    const values = { pageSectionCount: sections.length, networkAvailable: this.isOnline() ? 'Y' : 'N' };
    this.telemetry.interact(InteractType.OTHER, InteractSubtype.EXTRA_INFO, { values });
  }

  private reportFailure(isAfterLanguageChange: boolean): void {
    // Only the toast depends on these conditions; the error event below is sent every time.
    if (this.isOnline() && !isAfterLanguageChange && this.isShown()) this.toasts.showToast('ERROR_FETCHING_DATA');
    const values = { isNetworkAvailable: this.isOnline() ? 'Y' : 'N' };
    this.telemetry.interact(InteractType.OTHER, InteractSubtype.RESOURCE_PAGE_ERROR, { values });
  }
}

/** The items with these names first, in the order of the names; the others keep their order. */
function inFront<T>(items: readonly T[], names: readonly string[], nameOf: (item: T) => string): T[] {
  // With the names maths and science, the items science, art, maths get the ranks 1, 2 and 0 and
  // come out as maths, science, art. Items without a listed name share the last rank.
  const rank = (item: T) => (names.includes(nameOf(item)) ? names.indexOf(nameOf(item)) : names.length);
  // toSorted is stable, which keeps the others in order, and returns a copy, so an array held by a
  // signal isn't changed.
  return items.toSorted((a, b) => rank(a) - rank(b));
}
