/*
 * Draws the cards in a browser and checks both what can be seen and what the caller is told. Each
 * test hands a template to `draw`, along with values that the template reads through `given()`.
 * Calls of `tell` in the template end up in `told`, in order, so the tests compare whole lists: an
 * extra event fails a test just as a missing one does. `change` binds other values to a card that
 * is already drawn.
 */
import { describe, expect, it } from 'vitest';
import { userEvent } from 'vitest/browser';
import { staticContent } from '../samples';
import { draw } from '../testing';

const BOOK = {
  name: 'Water',
  subject: ['Physics', 'Biology'],
  gradeLevel: ['Class 7'],
  medium: 'Hindi',
  organisation: ['Board'],
  resourceType: 'Book',
};

describe('the library card', () => {
  // One selector for the text slots of the card, so a slot that is drawn although its type has no
  // room for it shows up as an extra entry.
  const LINES =
    '.qv--card__title, .data_1, .dot-divider, .data_2, .qv--card__meta2_data, .qv--card__org, .qv--card__type';
  // Lists of subjects are turned into text by `String`, which joins with a comma and no space:
  // `['Physics', 'Biology']` becomes `Physics,Biology`.
  const MAIN = ['Water', 'Physics,Biology', '', 'Class 7'];

  // A content bound as `undefined` makes the card work on an empty record. The sample stays away
  // there, because the default of an input holds only while nothing is bound to it.
  it.each([
    ['desktop_textbook', BOOK, '', [...MAIN, 'Label: Hindi', 'Board', 'Book']],
    ['desktop_textbook', { ...BOOK, medium: '' }, '', [...MAIN, 'Board', 'Book']],
    ['desktop_textbook', undefined, '', ['']],
    ['qrcode_result', BOOK, 'Rain', [...MAIN, 'Label: Rain']],
    ['qrcode_result', BOOK, '', MAIN],
    ['mobile_textbook', BOOK, 'Rain', MAIN],
    ['mobile_textbook', { ...BOOK, subject: [] }, '', ['Water', '', 'Class 7']],
    ['unknown', { name: 'Water', subject: '', gradeLevel: [] }, '', ['Water']],
  ])('shows what the type %s has room for (%#)', async (type, content, section, lines) => {
    const { texts } = await draw(
      '<qv-library-card moreInfoLabel="Label" [type]="given().type" [content]="given().content" [section]="given().section" />',
      { type, content, section },
    );
    expect(texts(LINES)).toEqual(lines);
  });

  it('shows a sample when it is given no content', async () => {
    expect((await draw('<qv-library-card />')).texts('h4')).toEqual([staticContent.name]);
  });

  it('leaves room for the ellipsis of a long English name on a page written from the right', async () => {
    const content = { ...BOOK, name: 'Water, from the Sea to Our Tap and Back Again: A Reader' };
    const { all } = await draw(
      '<div dir="rtl" style="width: 280px"><qv-library-card type="mobile_textbook" [content]="given().content" /></div>',
      { content },
    );
    // A range over text gives one rectangle for each wrapped line, and the narrow box forces a
    // second line. Equal left edges show that the name is set from the left although the page runs
    // from the right; aligned to the right, lines of different width would begin at different
    // places.
    const text = document.createRange();
    text.selectNodeContents(all('.qv--card__title')[0]);
    const [first, second] = text.getClientRects();
    expect(second.left).toBe(first.left);
  });

  it('reports a hover action by finger or key, and not as a tap on the card', async () => {
    const content = { ...BOOK, hoverData: [{ label: 'Save' }] };
    const { tap, all, told } = await draw(
      `<qv-library-card [content]="given().content" [hover-template]="hover" (cardClick)="tell('card')" />
       <ng-template #hover let-actions let-content="content">
         <qv-card-hover [hoverData]="actions" [content]="content" (hoverActionClick)="tell($event)" />
       </ng-template>`,
      { content },
    );
    await tap('button');
    all('button')[0].focus();
    // Enter presses the focused button for the second action. Shift and Tab then move the focus
    // back from the button to the card, where Enter gives the one `card` entry.
    await userEvent.keyboard('{Enter}{Shift>}{Tab}{/Shift}{Enter}');
    const action = { event: expect.any(Event), hover: { label: 'Save' }, content };
    expect(told).toEqual([action, action, 'card']);
  });
});

it.each([
  ['qv-library-card', 'content'],
  ['qv-course-card', 'course'],
  ['qv-my-course-card', 'course'],
])('%s reports its own record for a tap, Enter and Space, and nothing while it loads', async (card, input) => {
  const { tap, all, told, change } = await draw(
    `<${card} [${input}]="given().record" [isLoading]="given().isLoading" (cardClick)="tell($event.data)" (click)="tell('element')" />`,
    { record: BOOK, isLoading: false },
  );
  await tap('img');
  all('[role=button]')[0].focus();
  // The letter is there to show that other keys report nothing. Tap, Enter and Space make three
  // reports, each followed by the click that arrives at the card's element, hence six entries.
  await userEvent.keyboard('{Enter} a');
  expect(told).toEqual([BOOK, 'element', BOOK, 'element', BOOK, 'element']);
  // `toEqual` would accept a copy; the caller must get back the very object it has bound.
  expect(told[0]).toBe(BOOK);

  await change({ isLoading: true });
  await tap('.qv--card');
  // Skips the six entries from before. While loading, the click still reaches the element, but no
  // record is reported.
  expect(told.slice(6)).toEqual(['element']);
});

// The notice is bound as markup, so the test pins what sanitising leaves: the class and the text
// stay, the handler and the script go. The selector matches by prefix because the compact card
// uses another class for its notice.
it.each(['qv-course-card', 'qv-my-course-card', 'qv-my-course-card type="recently_viewed"'])(
  '%s shows its notice without anything active in it',
  async (card) => {
    const { all } = await draw(`<${card} [section]="given().section" />`, {
      section: '<p class="late" onclick="steal()">Ended<script>steal()</script></p>',
    });
    expect(all('[class^=qv--card__meta_c_data]').map((box) => box.innerHTML)).toEqual(['<p class="late">Ended</p>']);
  },
);

describe('the card of a joined course', () => {
  // The colours of the component in the form in which a browser gives them back: `#024f9d` is read
  // as `rgb(2, 79, 157)`.
  const [BLUE, GREEN, RED] = ['rgb(2, 79, 157)', 'rgb(7, 188, 129)', 'rgb(255, 69, 88)'];

  // Finished is decided on the text `100`, so the number and the string are both green, while
  // `100.0` is not. A day without a time means its midnight in UTC, so a batch that ends today
  // already counts as ended. `soon` gives an invalid date, whose comparison is false, and the bar
  // stays blue.
  it.each([
    [100, '2001-01-01', '100%', GREEN],
    ['100', '2001-01-01', '100%', GREEN],
    ['100.0', '2001-01-01', '100%', RED],
    [40, '2999-01-01', '40%', BLUE],
    [40, new Date().toISOString().slice(0, 10), '40%', RED],
    [40, 'soon', '40%', BLUE],
    [0, null, '0%', BLUE],
    [undefined, undefined, '', BLUE],
  ])('draws %s percent of a batch that ends on %s', async (completionPercentage, endDate, width, colour) => {
    const { all } = await draw('<qv-my-course-card [course]="given()" />', {
      completionPercentage,
      batch: { endDate },
    });
    const [{ style }] = all('.qv--card__progressbar div');
    expect([style.width, style.backgroundColor]).toEqual([width, colour]);
  });

  it('takes no tap on the notice below the compact card', async () => {
    const { tap, told } = await draw(
      '<qv-my-course-card type="recently_viewed" section="Soon" (cardClick)="tell(1)" />',
    );
    await tap('.qv--card__meta_c_data_external');
    expect(told).toEqual([]);
  });
});
