/*
 * Lays out what was played, by whom and with what result, between a header and the buttons for
 * replay and exit. What a replay does is left to the caller's `onReplay`.
 */
import { currentUser } from '../../../core/state';
import { AppLables } from '../../../core/texts';
import { EndPage, exit, type LayoutProps } from '../../end-page/end-page';
import { Initial } from '../../user-switcher/initial';

export function SummaryLayout(props: LayoutProps) {
  const { page, icon, onReplay } = props;
  const { name, owner, scoreDisplayConfig } = page.playerMetadata.value;
  const { userScore = 0, totalScore = 0 } = page.score.value ?? {};
  // A missing score counts as 0 of 0 and is hidden by its total, as is a negative user score. A
  // score of 0 out of 5 is still shown.
  const showsScore = scoreDisplayConfig !== 'No' && userScore >= 0 && totalScore !== 0;
  // With 3 of 5 points, `ScoreObtained` gives "3"; other settings, or none, give "3 / 5".
  const score = scoreDisplayConfig === 'ScoreObtained' ? `${userScore}` : `${userScore} / ${totalScore}`;
  // An empty name falls back to the handle too, which `??` would not do. With neither, the badge
  // is left out.
  const userName = currentUser.value?.name || currentUser.value?.handle;
  return (
    <EndPage {...props}>
      <header class="end-head">
        <p>{AppLables.completed}</p>
        {name && <h1 dir="auto">{name}</h1>}
        {owner && <p dir="auto">{`${AppLables.author}: ${owner}`}</p>}
      </header>
      <div class="end-centre end-figures">
        {showsScore && <Figure icon={icon('score.svg')} title={AppLables.score} value={score} />}
        <Figure icon={icon('clock.svg')} title={AppLables.time} value={page.totalTimeSpent.value} />
      </div>
      <footer class="end-actions">
        <button onClick={onReplay}>
          <img src={icon('replay.svg')} alt="" />
          {AppLables.replay}
        </button>
        {userName && (
          <div>
            <Initial name={userName} />
            <span dir="auto">{userName}</span>
          </div>
        )}
        <button onClick={exit}>
          <img src={icon('home.png')} alt="" />
          {AppLables.exit}
        </button>
      </footer>
    </EndPage>
  );
}

function Figure({ icon, title, value }: Record<'icon' | 'title' | 'value', string>) {
  return (
    <div>
      <img src={icon} alt="" />
      <h2>{title}</h2>
      <strong>{value}</strong>
    </div>
  );
}
