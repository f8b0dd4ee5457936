/*
 * Draws five star buttons and reports the number tapped. It keeps no state, so the owner must pass
 * the new `rating` back: with 3, the first three show `selected`.
 */
import { iconUrl } from '../../../player/view';

interface StarRatingProps {
  rating: number;
  /** Names of the page's pictures. */
  empty: string;
  selected: string;
  onRate(stars: number): void;
}

export function StarRating({ rating, empty, selected, onRate }: StarRatingProps) {
  return (
    <div class="star-rating">
      {[1, 2, 3, 4, 5].map((stars) => (
        <button
          key={stars}
          aria-label={`${stars} of 5 stars`}
          aria-pressed={stars <= rating}
          onClick={() => onRate(stars)}
        >
          <img src={iconUrl(stars <= rating ? selected : empty)} alt="" />
        </button>
      ))}
    </div>
  );
}
