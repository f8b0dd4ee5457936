/*
 * Shows the specimens by section and lets one switch the language and the mood of their texts.
 * Both are signals: words is computed from them, and the sections and the modal from words, so a
 * switch rebuilds everything shown. The language signal is set only after the translations have
 * been loaded. The modal and the popovers each take the back button for as long as they are open.
 */
import { NgComponentOutlet } from '@angular/common';
import { ChangeDetectionStrategy, Component, computed, effect, inject, signal } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { TranslateService } from '@ngx-translate/core';
import { backButton, BackPriority } from '@platform/back-button';
import { AppHeaderService } from '@src/services/app-header.service';
import { PopoverService } from '@src/services/popover.service';
import { TextService } from '@src/services/text.service';
import { OrvantaModule } from '@widgets/index';
import { firstValueFrom } from 'rxjs';
import { downloadSpecimens, popoverSpecimens, smallSpecimens } from './app-specimens';
import type { Specimen, Translate } from './specimen';
import { contentsSpecimens, courseSpecimens, librarySpecimens } from './widget-specimens';
import { type Language, LANGUAGES, type Mood, MOODS, wordsOf } from './words';

/** Every shared component in each of its states, for us to look at: "/gallery" of the development build. */
@Component({
  selector: 'app-gallery',
  imports: [IonContent, NgComponentOutlet, OrvantaModule],
  templateUrl: './gallery.page.html',
  styleUrl: './gallery.page.scss',
  host: { class: 'whole-window' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class GalleryPage {
  private readonly header = inject(AppHeaderService);
  private readonly texts = inject(TextService);
  private readonly popovers = inject(PopoverService);
  private readonly translation = inject(TranslateService);

  protected readonly LANGUAGES = LANGUAGES;
  protected readonly MOODS = MOODS;
  protected readonly language = signal<Language>('en');
  protected readonly mood = signal<Mood>('believable');
  protected readonly isModalShown = signal(false);

  protected readonly words = computed(() => wordsOf(this.language(), this.mood()));
  /**
   * An id reads, for example, 'Courses hi long'. Only the section of popovers has canOpen, since
   * its frames are also the classes for opening them.
   */
  protected readonly sections = computed(() => {
    const words = this.words();
    const translate: Translate = (key, value) => this.texts.translateMessage(key, value);
    const sections = [
      { name: 'Library', specimens: librarySpecimens(words, translate) },
      { name: 'Courses', specimens: courseSpecimens(words, translate) },
      { name: 'Contents', specimens: contentsSpecimens(words, translate) },
      { name: 'Small things', specimens: smallSpecimens(words) },
      { name: 'Downloads', specimens: downloadSpecimens(words) },
      { name: 'Popovers', specimens: popoverSpecimens(words, translate), canOpen: true },
    ];
    // Other words make other sections: some components read their inputs only at their start.
    return sections.map((section) => ({ ...section, id: `${section.name} ${this.language()} ${this.mood()}` }));
  });
  protected readonly modal = computed(() => {
    const { subject, question, book, grade } = this.words();
    const actionButtons = [
      { text: this.texts.translateMessage('DOWNLOAD'), class: 'popover-color', action: 'download' },
      { text: this.texts.translateMessage('CANCEL'), action: 'cancel' },
    ];
    return {
      title: subject,
      contentHeading: question,
      contentDescription: book,
      contentMetadata: grade,
      actionButtons,
    };
  });

  constructor() {
    // The library knows nothing of the back button: who places its modal closes it.
    effect((onCleanup) => {
      // The cleanup runs before the effect runs again and when the page is destroyed. Closing the
      // modal in whatever way sets the signal to false, and that takes the handler away too.
      if (this.isModalShown())
        onCleanup(backButton.subscribeWithPriority(BackPriority.POPUP, () => this.isModalShown.set(false)));
    });
  }

  /**
   * Ionic calls this at each entry, also on coming back to a page it has kept, so the header and
   * the gallery's language are set anew.
   */
  ionViewWillEnter(): void {
    this.header.showHeaderWithHomeButton(['search', 'filter', 'notification', 'more'], 'Gallery');
    void this.speak(this.language());
  }

  /** Until the next start: the user's own choice stays as it is. */
  protected async speak(language: Language): Promise<void> {
    // Has to come before the signal. Setting that rebuilds the sections, whose captions are
    // translated at once and would be asked for while the language may still be loading.
    await firstValueFrom(this.translation.use(language));
    this.language.set(language);
  }

  protected async open({ component, inputs, frame }: Specimen, event: Event): Promise<void> {
    // The specimens on the page would take the back button from a popover that doesn't answer it itself.
    const stop = backButton.subscribeWithPriority(
      BackPriority.POPUP,
      () => void shown.then((popover) => popover.dismiss()),
    );
    // The handler above names this constant before it exists. That works because it can run only
    // after this line, and if the popover is still on its way, the dismissal waits for it.
    const shown = this.popovers.showPopover(component, inputs, { cssClass: frame, event });
    // Waits until the popover has closed; up to then the handler has to stay.
    console.info('The popover has closed with', await (await shown).closed);
    stop();
  }
}
