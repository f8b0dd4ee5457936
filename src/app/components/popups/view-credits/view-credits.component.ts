/*
 * Turns the metadata of a content into labelled lines of credits and shows them in a sheet. A
 * fixed table says which fields belong under which label; the computed list merges these fields
 * and leaves out labels without text. The sheet's close event and the back handler both go through
 * the same cancel method.
 */
import { ChangeDetectionStrategy, Component, computed, input, type OnInit } from '@angular/core';
import type { CorrelationData, Rollup } from '@sdk';
import { Environment, InteractSubtype, type PageId } from '@src/app/constants';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import type { TextKey } from '@src/texts';
import { appNameSignal } from '@src/util/app-name-signal';
import { type ContentLike, ContentUtil } from '@src/util/content-util';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { ownPopover } from '../own-popover';
import { PopoverSheetComponent } from '../popover-sheet/popover-sheet.component';

/**
 * The values are unknown because nothing here relies on their type; they become text only after
 * merging.
 */
type Credits = Partial<Record<'creators' | 'creator' | 'contributors' | 'owner' | 'attributions', unknown>>;

/** A content, or its metadata alone. */
export type Credited = ContentLike & Credits & { contentData?: Credits };

/**
 * The order here is the order on the screen. Fields in one row are merged, so an owner appears
 * under the contributors.
 */
const BLOCKS: [label: TextKey, fields: (keyof Credits)[]][] = [
  ['CREATORS', ['creators', 'creator']],
  ['CONTRIBUTORS', ['contributors', 'owner']],
  ['ATTRIBUTIONS', ['attributions']],
];

/** Who has made a course or a lesson. */
@Component({
  selector: 'app-view-credits',
  imports: [PopoverSheetComponent, TranslatePipe],
  template: `
    <app-popover-sheet [heading]="'CREDITS' | translate" (closed)="cancel()">
      <dl>
        @for (block of blocks(); track block.label) {
          <dt>{{ block.label | translate: { '%s': appName() } }}</dt>
          <dd>
            <bdi>{{ block.text }}</bdi>
          </dd>
        }
      </dl>
    </app-popover-sheet>
  `,
  styles: `
    dl {
      margin: 0;
      text-align: start;
    }
    dt {
      color: var(--gray-400);
      font-size: var(--size-12);
    }
    dd {
      margin: 0 0 12px;
    }
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ViewCreditsComponent implements OnInit {
  /**
   * A function, since the page id is a required input and has no value yet at this point.
   */
  private readonly telemetry = screenTelemetry(() => this.pageId(), Environment.HOME);
  readonly overlay = ownPopover();

  readonly content = input.required<Credited>();
  readonly pageId = input.required<PageId>();
  readonly rollUp = input<Rollup>();
  readonly correlation = input<CorrelationData[]>();

  protected readonly appName = appNameSignal();
  protected readonly blocks = computed(() => {
    // Nested contentData wins; without it the content itself is taken as the metadata. The copy is
    // shallow and keeps the input object out of the merge.
    const metadata = { ...(this.content().contentData ?? this.content()) };
    // Without the fallback a missing value would become the word 'undefined'. As an empty string
    // it is dropped by the filter below, so a content with only a creator gives one block.
    const textOf = (fields: string[]) => String(ContentUtil.mergeProperties(metadata, fields) ?? '');
    return BLOCKS.map(([label, fields]) => ({ label, text: textOf(fields) })).filter(({ text }) => text);
  });

  constructor() {
    this.overlay.onBack(() => this.cancel());
  }

  /**
   * Reported here and not in the constructor, because the inputs are set by now.
   */
  ngOnInit(): void {
    this.telemetry.touched(InteractSubtype.CREDITS_CLICKED, {
      object: ContentUtil.getTelemetryObject(this.content()),
      rollup: this.rollUp(),
      correlation: this.correlation(),
    });
  }

  protected cancel(): Promise<void> {
    return this.overlay.dismiss();
  }
}
