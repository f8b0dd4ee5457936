import { ChangeDetectionStrategy, Component, computed, input, signal } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonIcon } from '@ionic/angular/ion-icon';
import { ownPopover } from '@src/app/components/popups/own-popover';
import { SelectFieldComponent } from '@src/app/components/select-field/select-field.component';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { addIcons } from 'ionicons';
import { close } from 'ionicons/icons';

addIcons({ close });

/** What the search is narrowed to. */
export interface SortForm {
  board?: readonly string[];
  medium?: readonly string[];
}

/** Where the boards and mediums of the library's search are chosen. Closes with {`values`}, or with nothing when nobody chose. */
@Component({
  selector: 'app-explore-books-sort',
  imports: [IonContent, IonFooter, IonIcon, SelectFieldComponent, TranslatePipe],
  templateUrl: './explore-books-sort.component.html',
  styleUrl: './explore-books-sort.component.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ExploreBooksSortComponent {
  readonly searchForm = input.required<SortForm>();
  readonly boardList = input.required<readonly { name: string }[]>();
  readonly mediumList = input.required<readonly { name: string }[]>();

  readonly overlay = ownPopover<{ values: SortForm }>();
  private readonly chosen = signal<SortForm | undefined>(undefined);
  protected readonly board = computed(() => this.chosen()?.board ?? this.searchForm().board ?? []);
  protected readonly medium = computed(() => this.chosen()?.medium ?? this.searchForm().medium ?? []);
  protected readonly boardOptions = computed(() => this.boardList().map(asOption));
  protected readonly mediumOptions = computed(() => this.mediumList().map(asOption));

  protected choose(choice: SortForm): void {
    this.chosen.update((chosen) => ({ ...chosen, ...choice }));
  }

  protected dismiss(): void {
    const values: SortForm = { board: this.board(), medium: this.medium() };
    void this.overlay.dismiss(this.chosen() && { values });
  }
}

const asOption = ({ name }: { name: string }) => ({ code: name, name });
