/*
 * Draws the end page from the signals of an `EndPageController` and installs it in the player.
 * `installEndPage` makes the controller listen and mounts the view, which shows while
 * `showEndPage` is true. `EndPage` is the frame with the neighbours at its sides, and
 * `AssessmentLayout` fills its centre. Taps go back to the controller, to `onReplay`, or as an
 * event to the listener that leaves the player.
 */
import type { ComponentChildren, VNode } from 'preact';
import { flattenMetadata } from '../../core/config';
import { EventBus } from '../../core/event-bus';
import { AppLables } from '../../core/texts';
import { isbrowserpreview, isInApp } from '../../host/page';
import { leaveByButton } from '../../player/exit';
import { addStyles, coverPlayer, mountView } from '../../player/view';
import type { Direction, EndPageController } from './end-page-controller';
import css from './end-page.css?inline';

export interface LayoutProps {
  page: EndPageController;
  /** The address of one of the plugin's pictures. */
  icon(name: string): string;
  /**
   * Called instead of `page.replay`, so that whoever installs the page decides what comes before a
   * replay.
   */
  onReplay(): void;
}

/**
 * Set from the first installation on, which also tells that the styles are already there.
 */
let removeEndPage: (() => void) | undefined;

/** Makes `view` the player's end page. Where a configuration names both plugins, the later one takes the other's place. */
export function installEndPage(page: EndPageController, view: VNode): void {
  if (removeEndPage) removeEndPage();
  else addStyles(css);
  // Reads the signal while rendering, so it is drawn again whenever the page is shown or hidden.
  const Shown = () => (page.showEndPage.value ? view : null);
  const removers = [
    page.listen(),
    EventBus.on('renderer:pelma:click', () => isbrowserpreview || leaveByButton()),
    mountView(<Shown />),
  ];
  removeEndPage = () => removers.forEach((remove) => remove());
}

/**
 * Only announces the wish; the listener from `installEndPage` leaves, except in the browser
 * preview.
 */
export const exit = (): void => EventBus.dispatch('renderer:pelma:click');

/** The page with the two neighbours at its sides. */
export function EndPage({ page, icon, children }: LayoutProps & { children: ComponentChildren }) {
  return (
    <section class="pc-end-page" aria-label={AppLables.endPage} tabIndex={-1} ref={coverPlayer}>
      <div class="end-page-grid">
        <Neighbour page={page} direction="previous" arrow={icon('left-arrow.svg')} />
        {children}
        <Neighbour page={page} direction="next" arrow={icon('right-arrow.svg')} />
      </div>
    </section>
  );
}

const LONGEST_NAME = 40;

function Neighbour({ page, direction, arrow }: { page: EndPageController; direction: Direction; arrow: string }) {
  // Undefined until the app has answered, so a button may appear after the page does.
  const target = page.neighbours.value[direction];
  if (!target) return null;
  // Spreading splits by code point, so the cut can't halve a surrogate pair. A name of 40 stays
  // whole; one of 41 loses its last and gets dots.
  const letters = [...(flattenMetadata(target).name ?? '')];
  return (
    <button class={`end-neighbour end-${direction}`} onClick={() => page.contentLaunch(direction)}>
      <img src={arrow} alt="" />
      <strong>{direction === 'next' ? AppLables.goToNext : AppLables.goToPrevious}</strong>{' '}
      <span dir="auto">{letters.slice(0, LONGEST_NAME).join('') + (letters.length > LONGEST_NAME ? '...' : '')}</span>
    </button>
  );
}

export function AssessmentLayout(props: LayoutProps) {
  const score = props.page.score.value;
  // A content that says nothing about it shows its score. Without any score, only the hint
  // remains.
  const { displayScore = true } = props.page.playerMetadata.value;
  return (
    <EndPage {...props}>
      <div class="end-centre end-assessment">
        {displayScore ? (
          <>
            {score && <h1>{AppLables.yourScore.replace('{0}', `${score.userScore}/${score.totalScore}`)}</h1>}
            <p>{AppLables.redoHint}</p>
          </>
        ) : (
          <h1>{AppLables.answersRecorded}</h1>
        )}
        <div>
          <button class="pc-button" onClick={props.onReplay}>
            {AppLables.redo}
          </button>
          {isInApp && (
            <button class="pc-button pc-outline" onClick={exit}>
              {AppLables.exit}
            </button>
          )}
        </div>
      </div>
    </EndPage>
  );
}
