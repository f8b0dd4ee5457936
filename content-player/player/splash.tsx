/*
 * Shows the loading cover and turns loading events into a percentage. addEvents connects the bus
 * to the one SplashScreen, whose signals the Splash view reads, so a changed value redraws it
 * without another call of render. A progress event either opens a phase, which sets the start and
 * the step for each file, or reports one file, which adds that step.
 */
import { signal } from '@preact/signals';
import { render } from 'preact';
import { EventBus } from '../core/event-bus';
import type { LoadPhase } from '../core/events';
import { content, globalConfig } from '../core/state';
import { openInBrowser } from '../host/app-window';
import { pageElement } from './view';

/**
 * Here endProgress is the width of a phase and not where it ends: contentPlugins starts at 50 and
 * adds 25, which brings it to 75.
 */
export const loadType = {
  corePlugins: { name: 'corePlugins', startProgress: 1, endProgress: 25 },
  externalPlugins: { name: 'externalPlugins', startProgress: 25, endProgress: 25 },
  contentPlugins: { name: 'contentPlugins', startProgress: 50, endProgress: 25 },
  contentAssets: { name: 'contentAssets', startProgress: 75, endProgress: 25 },
} satisfies Record<string, LoadPhase>;

/** Covers the page until the content shows, and tells how far the loading has come. */
class SplashScreen {
  readonly text = signal(' Loading your content');
  readonly currentProgress = signal(0);
  /**
   * Percent that one loaded file adds in the current phase.
   */
  private progressIncrement = 0;
  private hiding?: ReturnType<typeof setTimeout>;

  addEvents(): void {
    EventBus.on('renderer:launcher:load', (_, record) => (this.text.value = record?.name || this.text.value));
    EventBus.on('renderer:splash:show', () => {
      this.show();
      EventBus.dispatch('renderer:launcher:load', undefined, content.value);
    });
    EventBus.on('renderer:splash:hide', () => this.hide());
    EventBus.on('renderer:content:start', () => this.hide());
    EventBus.on('plugin:load:success', () => this.advance());
    EventBus.on('renderer:content:progress', ({ target }) => {
      // A target with a file reports one that was handled. Any other opens a phase: four files in
      // a width of 25 give a step of 6.25. With no files the step is infinite, and setProgress
      // ignores the result.
      if ('file' in target) return this.advance();
      this.progressIncrement = target.name.endProgress / target.files.length;
      this.setProgress(target.name.startProgress);
    });
  }

  show(): void {
    // A hide that is still waiting would otherwise close the cover just shown.
    clearTimeout(this.hiding);
    this.setProgress(1);
    render(<Splash />, pageElement('loading'));
    pageElement('loading').hidden = false;
  }

  hide(): void {
    clearTimeout(this.hiding);
    this.setProgress(100);
    // The bar stays at 100 for a tenth of a second. It goes back to 0 only after the cover is
    // hidden.
    this.hiding = setTimeout(() => {
      pageElement('loading').hidden = true;
      this.setProgress(0);
    }, 100);
  }

  private advance(): void {
    this.setProgress(this.currentProgress.value + this.progressIncrement);
  }

  private setProgress(value: number): void {
    // The stored value is whole, so fractions are lost at each step: from 50 with a step of 6.25
    // it goes 56, 62, 68, 74. A value above 100 is dropped, and the bar stays where it was.
    if (Math.trunc(value) <= 100) this.currentProgress.value = Math.trunc(value);
  }
}

export const splashScreen = new SplashScreen();

const hideBroken = (event: Event) => ((event.target as HTMLElement).hidden = true);

function Splash() {
  const { bgImage, icon, text, webLink } = globalConfig.value.splash;
  const percent = splashScreen.currentProgress.value;
  const brand = (
    <div id="splashScreen" class="splashScreen">
      {icon && <img class="splash-icon" src={icon} alt="" onError={hideBroken} />}
      {text}
    </div>
  );
  // The link's own navigation is stopped, so the address opens through the host alone.
  const launchPortal = (event: Event) => {
    event.preventDefault();
    openInBrowser(webLink).catch(console.error);
  };
  return (
    <>
      {bgImage && <img class="pc-loader-img" src={bgImage} alt="" onError={hideBroken} />}
      <p id="splashTextId" class="splashText" dir="auto">
        {splashScreen.text}
      </p>
      <div id="progressArea" role="progressbar" aria-labelledby="splashTextId" aria-valuenow={percent}>
        <div class="pc-loader-track">
          <div id="progressBar" style={{ width: `${percent}%` }} />
        </div>
        <span id="progressCount" class="font-lato pc-loader-prog">
          {percent}%
        </span>
      </div>
      {/^https?:\/\//i.test(webLink) ? (
        <a href={webLink} target="_blank" rel="noopener" onClick={launchPortal}>
          {brand}
        </a>
      ) : (
        brand
      )}
    </>
  );
}
