import {
  ChangeDetectionStrategy,
  Component,
  computed,
  effect,
  inject,
  Injectable,
  input,
  output,
  viewChild,
} from '@angular/core';
import { AlertController } from '@ionic/angular/alert-controller';
import { IonSelect } from '@ionic/angular/ion-select';
import { IonSelectOption } from '@ionic/angular/ion-select-option';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import type { TextKey } from '@src/texts';
import type { Choice } from '@src/util/framework-cascade';

/** What Ionic's lists lack. */
@Injectable({ providedIn: 'root' })
class SelectLists {
  constructor() {
    const alerts = inject(AlertController);
    // The first of a run is slow. So one is made while the user still reads the page, which opens first.
    setTimeout(async () => (await alerts.create({ inputs: [{ type: 'radio' }], buttons: [''] })).remove(), 500);
    document.addEventListener('ionAlertWillPresent', ({ target }) => showChosen(target as HTMLElement));
  }
}

/** A list opens at its beginning, and what is chosen may lie far below. */
function showChosen(list: HTMLElement): void {
  const chosen = list.querySelector('[aria-checked="true"]');
  if (!chosen) return;
  // It has a size as soon as the list is drawn.
  const sizes = new ResizeObserver(() => {
    chosen.scrollIntoView({ block: 'nearest' });
    sizes.disconnect();
  });
  sizes.observe(chosen);
}

/** A labelled select whose list rises from the bottom. While it waits for a choice it beckons; without options it is locked. */
@Component({
  selector: 'app-select-field',
  imports: [IonSelect, IonSelectOption, TranslatePipe],
  templateUrl: './select-field.component.html',
  styleUrl: './select-field.component.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class SelectFieldComponent {
  readonly label = input.required<TextKey>();
  readonly placeholder = input.required<TextKey>();
  /** Which of the two is the title of the list. The label stands there in capitals, too. */
  readonly titledBy = input<'label' | 'placeholder'>('placeholder');
  readonly options = input.required<readonly Choice[]>();
  /** The codes that are chosen. */
  readonly value = input.required<readonly string[]>();
  readonly multiple = input(false);
  readonly required = input(false);
  /** "ftue-changes" makes the list as high as the screen. */
  readonly listClass = input('select-box');

  readonly chosen = output<string[]>();
  readonly cancelled = output();

  private readonly select = viewChild.required(IonSelect);
  protected readonly selectValue = computed(() => (this.multiple() ? [...this.value()] : this.value()[0]));

  constructor() {
    inject(SelectLists);
    // A choice that the page takes back before the next drawing is no change for the binding, but Ionic shows it already.
    effect(() => {
      const [code] = this.value();
      if (!this.multiple()) this.select().value = code;
    });
  }

  /** Shows the list, if there is anything to choose. */
  async open(): Promise<void> {
    if (this.options().length) await this.select().open();
  }

  protected choose(value: string | string[] | undefined): void {
    this.chosen.emit([value ?? []].flat());
  }
}
