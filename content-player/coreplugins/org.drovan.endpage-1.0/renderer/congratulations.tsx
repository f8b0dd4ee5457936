/*
 * Draws the end page from an `Ending`, which holds the state and does the work, while the
 * components here read its signals and pass taps on to it. A tap on a star writes `feedbackStars`,
 * which opens the feedback popup and hides the stars below it until the value is undefined again.
 * The column of related contents follows its own signals, so it can fill after the page has
 * appeared.
 */
import { EventBus } from '../../../core/event-bus';
import { currentUser, showUser } from '../../../core/state';
import { AppLables } from '../../../core/texts';
import { coverPlayer, iconUrl } from '../../../player/view';
import { Pelma } from '../../org.drovan.pelma-1.0/renderer/pelma';
import { Picture } from '../../picture';
import { Avatar } from '../../user-switcher/avatar';
import type { Ending } from './ending';
import { CreditsPopup, FeedbackPopup } from './popups';
import type { RelatedContent } from './related-content';
import { StarRating } from './star-rating';

export function Congratulations({ ending }: { ending: Ending }) {
  const { name, owner, license } = ending.metadata;
  // Undefined means that no feedback is being given. The popup is tested against just that, so a
  // rating of 0 would open it too.
  const stars = ending.feedbackStars.value;
  // Falsy when users aren't to be shown or none is known, and then the button for changing the
  // user is left out.
  const user = showUser.value && currentUser.value;
  // The credits are compared with 0 because a bare length of 0 would be drawn as the text "0". An
  // empty licence falls back just as a missing one does.
  return (
    <section
      class="pc-end-page ending"
      aria-label={AppLables.endPage}
      tabIndex={-1}
      ref={coverPlayer}
      style={{ backgroundImage: `url(${iconUrl('background_1.png')})` }}
    >
      <nav>
        <Pelma />
      </nav>
      <div class="ending-main">
        <header>
          <p>{AppLables.congratulations}</p>
          {name && <h1 dir="auto">{name}</h1>}
          {owner && <p dir="auto">{`${AppLables.author}: ${owner}`}</p>}
        </header>
        <Results ending={ending} />
        <footer>
          <button onClick={() => ending.replayContent()}>
            <img src={iconUrl('icn_replay.png')} alt="" />
            {AppLables.replay}
          </button>
          {user && (
            <button onClick={() => EventBus.dispatch('event:openUserSwitchingModal', { logPEEvent: true })}>
              <Avatar user={user} />
              <b dir="auto">{user.handle}</b> {AppLables.change}
            </button>
          )}
          {ending.credits.length > 0 && <button onClick={() => ending.showCredits()}>{AppLables.credit}</button>}
        </footer>
        <b class="ending-licence">License: {String(license || 'CC BY 4.0')}</b>
      </div>
      <RelatedColumn related={ending.related} />
      {ending.showCreditPopup.value && <CreditsPopup ending={ending} />}
      {stars !== undefined && <FeedbackPopup ending={ending} stars={stars} />}
    </section>
  );
}

/**
 * The stars are hidden by visibility rather than left out, so they keep their room and the lines
 * below don't jump when the popup opens. The score stands inside the paragraph of the time, so an
 * empty time leaves out both.
 */
function Results({ ending }: { ending: Ending }) {
  const { totalTimeSpent, totalScore, selectedRating, feedbackStars } = ending;
  return (
    <div class="ending-results">
      <div style={{ visibility: feedbackStars.value === undefined ? 'visible' : 'hidden' }}>
        <h2>{AppLables.scores}</h2>
        <StarRating
          rating={selectedRating.value}
          empty="icn_credit_star.png"
          selected="filled_star.png"
          onRate={(stars) => (feedbackStars.value = stars)}
        />
      </div>
      {totalTimeSpent && (
        <p>
          <span>
            <img src={iconUrl('icn_watch.png')} alt="Time" /> {totalTimeSpent}
          </span>
          {totalScore.value && (
            <span>
              <img src={iconUrl('icn_trophy.png')} alt="Score" /> {totalScore.value}
            </span>
          )}
        </p>
      )}
    </div>
  );
}

function RelatedColumn({ related }: { related: RelatedContent }) {
  // The column goes only when loading is over and has brought nothing. While it loads, the heading
  // and the spinner stand even without entries.
  if (!related.isLoading.value && !related.entries.value.length) return null;
  return (
    <aside>
      <h2>{AppLables.nextContent}</h2>
      {related.isLoading.value && <div class="ending-spinner" role="progressbar" aria-label="Loading" />}
      {related.entries.value.map((entry) => (
        <button key={entry.identifier} onClick={() => related.play(entry)}>
          <Picture src={entry.appIcon} fallback="icn_default-content.png" />
          <img class="ending-play" src={iconUrl('icn_play.png')} alt="" />
          <span dir="auto">{entry.name}</span>
        </button>
      ))}
    </aside>
  );
}
