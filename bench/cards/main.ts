// The page that the benchmark of cards scrolls: 1,000 cards of the kind that its address names, or as many plain rows.
import { ChangeDetectionStrategy, Component } from '@angular/core';
import { bootstrapApplication } from '@angular/platform-browser';
import { MyCourseCardComponent } from '@widgets/cards/my-course-card.component';
import { CardGroupDirective, InGroupsPipe } from '@widgets/layouts/card-groups';
import { LibraryCardsStackComponent } from '@widgets/layouts/library-cards-stack.component';

/**
 * The default branch is the yardstick: a row of 88 pixels with nothing but a name, so 1,000 of
 * them are 88,000 pixels high and a swipe of 12,000 passes some 136. An address that names no
 * known kind lands there too, without an error.
 */
@Component({
  selector: 'app-root',
  imports: [CardGroupDirective, InGroupsPipe, LibraryCardsStackComponent, MyCourseCardComponent],
  template: `
    @switch (kind) {
      @case ('books') {
        <qv-library-cards-stack title="Science" [contentList]="items" [maxCardCount]="0" />
      }
      @case ('courses') {
        @for (group of items | inGroups; track group.start) {
          <div [qvCardGroup]="group" [cardHeight]="140">
            @for (item of group.items; track item) {
              <qv-my-course-card
                style="margin: 0 8px 8px"
                section="Complete by March"
                [course]="item"
                [cardImg]="item.cardImg"
              />
            }
          </div>
        }
      }
      @default {
        @for (item of items; track item) {
          <div style="height: 88px">{{ item.name }}</div>
        }
      }
    }
  `,
  // It scrolls as Ionic's content does on every screen.
  styles: ':host { position: absolute; inset: 0; overflow-y: auto; will-change: scroll-position; }',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ListPage {
  /**
   * The address "/?books" gives "books". "/?rows" matches no case, and neither does an empty
   * query.
   */
  protected readonly kind = location.search.slice(1);
  /**
   * All three lists draw on the same objects, so their names are equally long. The benchmark waits
   * for the text "part 999" before it scrolls: keep the length and the wording in step with it.
   */
  protected readonly items = Array.from({ length: 1000 }, (_, index) => {
    const name = `The world around us, and how to look at it: part ${index}`;
    // One object has the fields for both kinds of card. The percentage runs from 0 to 100 and
    // begins again: item 100 is complete, item 101 is at 0.
    return {
      name,
      subject: 'Science',
      gradeLevel: ['Class 7'],
      // Each its own address, as in a real list.
      cardImg: `assets/imgs/ic_launcher.png?${index}`,
      courseName: name,
      content: { orgDetails: { orgName: 'School Board' } },
      completionPercentage: index % 101,
    };
  });
}

// The splash goes only when the app has started; a page without one is fine.
void bootstrapApplication(ListPage).then(() => document.getElementById('splash')?.remove());
