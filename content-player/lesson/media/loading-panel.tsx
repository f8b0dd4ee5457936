/*
 * Draws a percentage ring right after the game area. The panel puts its own element into the page
 * and renders the popup into it once. From then on a write to `progress` redraws the popup, while
 * `show` merely toggles the element's display, so progress can also change while it is hidden.
 */
import { signal } from '@preact/signals';
import { render } from 'preact';
import { pageElement } from '../../player/view';

/** What a learner sees while a stage waits for its files. */
export class LoadingPanel {
  /** From 0 to 1. */
  readonly progress = signal(0);
  private readonly element = Object.assign(document.createElement('div'), { id: 'loaderArea' });

  constructor() {
    this.show(false);
    pageElement('gameArea').after(this.element);
    render(<Popup panel={this} />, this.element);
  }

  show(isShown: boolean): void {
    this.element.style.display = isShown ? 'block' : 'none';
  }

  destroy(): void {
    render(null, this.element);
    this.element.remove();
  }
}

function Popup({ panel }: { panel: LoadingPanel }) {
  const share = panel.progress.value;
  const percent = Math.round(share * 100);
  // Blends by progress: at 0.5 the stroke is `rgb(87 141 193)` and 4 wide.
  const between = (from: number, to: number) => from + (to - from) * share;
  const stroke = `rgb(${between(170, 4)} ${between(170, 112)} ${between(170, 216)})`;
  // A `pathLength` of 1 makes the dash lengths shares of the circle, so a progress of 0.25 draws a
  // quarter whatever the radius.
  const ring = { cx: 50, cy: 50, r: 46, fill: 'none', pathLength: 1 };
  return (
    <div class="loader-popup">
      <div class="preloader-wrapper-area" role="progressbar" aria-labelledby="loaderText" aria-valuenow={percent}>
        <svg viewBox="0 0 100 100">
          <circle {...ring} stroke="#eee" stroke-width={4} />
          <circle {...ring} style={{ stroke, strokeWidth: between(2, 6), strokeDasharray: `${share} 1` }} />
        </svg>
        {percent ? `${percent}%` : ''}
      </div>
      <p id="loaderText" class="preloader-wrapper-area-text">
        Please Wait.. We are getting things ready for you
      </p>
    </div>
  );
}
