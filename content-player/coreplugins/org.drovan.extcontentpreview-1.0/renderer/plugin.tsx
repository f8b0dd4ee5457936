import { render } from 'preact';
import { EventBus } from '../../../core/event-bus';
import { content } from '../../../core/state';
import { openInBrowser } from '../../../host/app-window';
import { isInApp, parentPath } from '../../../host/page';
import { BaseLauncher } from '../../../player/base-launcher';
import { addStyles } from '../../../player/view';
import { reportFailure } from '../../failure';
import { showPlainOverlay } from '../../plain-overlay';
import manifest from '../manifest.json';
import { getExtUrlMeta, redirectUrl } from './exturlservice';
import { LinkCard } from './link-card';
import css from './style.css?inline';

/** Shows a card for a link to a page elsewhere; a tap opens that page outside the player. */
export default class LinkLauncher extends BaseLauncher {
  override readonly _constants = {
    mimeType: manifest.mimeTypes,
    events: { launchEvent: 'renderer:launch:extcontent' },
  } as const;
  private play?: AbortController;

  override initLauncher(): void {
    addStyles(css);
    EventBus.on(this._constants.events.launchEvent, () => this.start());
  }

  override start(): void {
    super.start();
    const { identifier, artifactUrl: link = '' } = content.value;
    if (!/^https?:\/\//i.test(link)) return this.throwError(new Error('Sorry!!.. Unable to open the Content'));

    const open = () => (isInApp ? openInBrowser(link).catch(reportFailure) : openThroughPortal(link, identifier));
    const { signal } = (this.play = new AbortController());
    void getExtUrlMeta(link).then((metadata) => {
      if (signal.aborted) return;
      const card = Object.assign(document.createElement('div'), { className: 'link-preview' });
      render(<LinkCard link={link} metadata={metadata} onOpen={open} />, card);
      EventBus.dispatch('renderer:splash:hide');
      this.addToGameArea(card);
      // Its menu is the only visible way out.
      showPlainOverlay(signal);
    });
  }

  override cleanUp(): void {
    this.play?.abort();
    super.cleanUp();
  }
}

function openThroughPortal(link: string, contentId: string): void {
  const handOver = { redirectUrl: redirectUrl(link, contentId, parentPath()), timetobethere: 500 };
  setTimeout(() => {
    const opened = window.open(`${location.origin}/learn/redirect`, '_blank');
    if (opened) Object.assign(opened, handOver);
    else reportFailure(new Error('The browser opens no window.'));
  }, 200);
}
