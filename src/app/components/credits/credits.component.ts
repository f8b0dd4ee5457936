/*
 * Turns the data of a content into labelled lines of text for the template, one list for the
 * content itself and one for the content it was made from. Both lists go through the same helper,
 * which drops lines without a value, so the template needs no checks of its own.
 */
import { ChangeDetectionStrategy, Component, computed, inject, input, model } from '@angular/core';
import type { ContentData } from '@sdk';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { ToastService } from '@src/services/toast.service';
import type { TextKey } from '@src/texts';
import { appNameSignal } from '@src/util/app-name-signal';
import { ContentUtil } from '@src/util/content-util';
import { openUrlInBrowser } from '@src/util/open-address';

type Row = [label: TextKey, value: unknown];

/** Who has made a book or course, and under which licence. Folded at first, and absent when there is nothing to tell. */
@Component({
  selector: 'app-credits',
  imports: [TranslatePipe],
  templateUrl: './credits.component.html',
  styleUrl: './credits.component.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class CreditsComponent {
  private readonly toasts = inject(ToastService);

  readonly contentData = input.required<ContentData>();
  /** Shown in place of the licence's bare name. */
  readonly licenseDetails = input<ContentData['licenseDetails']>();
  /** A course doesn't name its creator here. */
  readonly showCreator = input(true);
  /**
   * A model, so a parent can fold and unfold the section as well as the section itself.
   */
  readonly showCredits = model(false);

  protected readonly appName = appNameSignal();

  protected readonly hasCredits = computed(() => {
    const { author, organisation, license, copyright } = this.contentData();
    return !!(author || organisation || license || copyright || this.licenseDetails());
  });

  protected readonly credits = computed(() => {
    const data = this.contentData();
    const licence = this.licenseDetails();
    return entriesOf([
      ['AUTHOR', data.author],
      ['CREATORS', this.showCreator() && data.creator],
      ['PUBLISHED_BY', data.organisation],
      ['ATTRIBUTIONS', ContentUtil.mergeProperties({ ...data }, ['attributions', 'contributors', 'creators'])],
      ['LICENSE', licence ? (licence.name ?? data.license ?? licence.url) : data.license],
      ['COPYRIGHT', data.copyright && [data.copyright, data.copyrightYear].filter(Boolean).join(', ')],
    ]);
  });

  /** Of a content that was made from another one. */
  protected readonly origin = computed(() => {
    const { name, author, license, organisation } = this.contentData().originData ?? {};
    // The organisation may be one name or a list, and only the first is shown.
    return entriesOf([
      ['ORIGINAL_CONTENT', name],
      ['ORIGINAL_AUTHOR', author],
      ['LICENSE', license],
      ['PUBLISHED_BY', [organisation].flat()[0]],
    ]);
  });

  protected openBrowser(url: string): void {
    // Opening can throw for an address that is refused, and the user then gets a toast.
    try {
      openUrlInBrowser(url);
    } catch (error) {
      console.error("The licence's address was refused", error);
      this.toasts.showToast('ERROR_CONTENT_NOT_AVAILABLE');
    }
  }
}

/**
 * Lists are joined with commas, so ["a", "b"] becomes "a,b". A missing or false value becomes an
 * empty list, then an empty text, and is filtered out.
 */
const entriesOf = (rows: Row[]) =>
  rows.map(([label, value]) => ({ label, text: [value || []].flat().join() })).filter(({ text }) => text);
