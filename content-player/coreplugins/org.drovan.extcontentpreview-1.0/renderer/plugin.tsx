import { render } from 'preact';
import { EventBus } from '../../../core/event-bus';
import { content } from '../../../core/state';
import { BaseLauncher } from '../../../player/base-launcher';
import { addStyles } from '../../../player/view';
import { openWebLink } from '../../media/open-web-link';
import { showPlainOverlay } from '../../plain-overlay';
import manifest from '../manifest.json';
import { getExtUrlMeta } from './exturlservice';
import { LinkCard } from './link-card';
import css from './style.css?inline';

/** Shows a card for a link to a page elsewhere; a tap opens that page outside the player. */
export default class LinkLauncher extends BaseLauncher {
  override readonly _constants = {
    mimeType: manifest.mimeTypes,
    events: { launchEvent: 'renderer:launch:extcontent' },
  } as const;
  private play?: AbortController;
  private wasOpened = false;

  override initLauncher(): void {
    addStyles(css);
    EventBus.on(this._constants.events.launchEvent, () => this.start());
  }

  override start(): void {
    super.start();
    this.wasOpened = false;
    const { artifactUrl: link = '' } = content.value;
    if (!/^https?:\/\//i.test(link)) return this.throwError(new Error('Sorry!!.. Unable to open the Content'));

    const open = async () => {
      if (await openWebLink(link)) this.wasOpened = true;
    };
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

  /** Opening the link is all there is to do, and a course counts it as done only at 100. */
  override contentProgress(): number {
    return this.wasOpened ? 100 : 50;
  }

  override cleanUp(): void {
    this.play?.abort();
    super.cleanUp();
  }
}
