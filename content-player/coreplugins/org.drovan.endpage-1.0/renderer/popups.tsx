/*
 * Draws the two popups of an ending in one shared frame with a title and a close button. Whether a
 * popup is open is held by the signals of the `Ending`: closing writes `false` or `undefined`
 * there, and `submitFeedback` closes the feedback popup itself. Stars and comment stay local until
 * they are submitted.
 */
import type { ComponentChildren } from 'preact';
import { useLayoutEffect, useState } from 'preact/hooks';
import { AppLables } from '../../../core/texts';
import { onKeyboard } from '../../../host/keyboard';
import { Modal } from '../../modal';
import type { Ending } from './ending';
import { StarRating } from './star-rating';

/**
 * Counted in UTF-16 units, so an emoji takes two or more. After 30 units the counter shows 100.
 */
const LONGEST_COMMENT = 130;

interface PopupProps {
  title: string;
  isRaised?: boolean;
  onClose(): void;
  children: ComponentChildren;
}

function Popup({ title, isRaised, onClose, children }: PopupProps) {
  return (
    <Modal class={isRaised ? 'ending-popup ending-raised' : 'ending-popup'} label={title} onClose={onClose}>
      <div>
        <header>
          <h2>{title}</h2>
          <button aria-label="Close" onClick={onClose}>
            ×
          </button>
        </header>
        {children}
      </div>
    </Modal>
  );
}

export function CreditsPopup({ ending }: { ending: Ending }) {
  return (
    <Popup title={AppLables.credit} onClose={() => (ending.showCreditPopup.value = false)}>
      <dl>{ending.credits.map(([label, names]) => [<dt>{label}</dt>, <dd>{names}</dd>])}</dl>
    </Popup>
  );
}

/**
 * Either a star or a comment is enough to submit: "good" without a star goes out with rating 0.
 */
export function FeedbackPopup({ ending, stars }: { ending: Ending; stars: number }) {
  // `stars` gives only the starting value; a later change doesn't reach a popup that stays
  // mounted.
  const [rating, setRating] = useState(stars);
  const [comment, setComment] = useState('');
  const [isTyping, setTyping] = useState(false);
  // What `onKeyboard` returns serves as the effect's cleanup.
  useLayoutEffect(() => onKeyboard({ shown: () => setTyping(true), hidden: () => setTyping(false) }), []);
  return (
    <Popup title={AppLables.feedback} isRaised={isTyping} onClose={() => (ending.feedbackStars.value = undefined)}>
      <StarRating rating={rating} empty="star_inactive.png" selected="star_active.png" onRate={setRating} />
      <textarea
        dir="auto"
        aria-label={AppLables.comment}
        placeholder={AppLables.comment}
        maxLength={LONGEST_COMMENT}
        value={comment}
        onInput={({ currentTarget }) => setComment(currentTarget.value.slice(0, LONGEST_COMMENT))}
      />
      <small>{LONGEST_COMMENT - comment.length}</small>
      <button class="pc-button" disabled={!rating && !comment} onClick={() => ending.submitFeedback(rating, comment)}>
        {AppLables.submit}
      </button>
    </Popup>
  );
}
