import { EventBus } from '../../../core/event-bus';
import { GlobalContext } from '../../../core/global-context';
import { content, globalConfig, isStreamingContent } from '../../../core/state';
import { getAsseturl, isbrowserpreview, isInApp } from '../../../host/page';
import { type ForeignLesson, playOnSecondOrigin } from '../../../host/second-origin';
import { onSeen } from '../../../host/seen';
import { BaseLauncher } from '../../../player/base-launcher';
import { lineIsBack } from '../../media/lost-line';
import { fetchWhole, patientFetch, untilItComes } from '../../media/patient-fetch';
import { showLinkedFile } from '../../media/linked-file';
import { showPlainOverlay } from '../../plain-overlay';
import manifest from '../manifest.json';

/** Plays HTML and H5P packages: web pages with an "index.html". */
export default class HtmlLauncher extends BaseLauncher {
  override readonly _constants = {
    mimeType: manifest.mimeTypes,
    events: { launchEvent: 'renderer:launch:html' },
  } as const;
  override enableHeartBeatEvent = true;
  /** A page doesn't tell how far its reader has come: from when it shows until it is ended it counts as half seen. */
  private progress = 0;
  private play?: AbortController;

  override initLauncher(): void {
    EventBus.on(this._constants.events.launchEvent, () => this.start());
  }

  override start(): void {
    super.start();
    this.progress = 0;
    const { signal } = (this.play = new AbortController());
    this.open(signal).catch((error) => signal.aborted || this.fail(error));
  }

  override end(): void {
    this.progress = 100;
    // Its sound would go on behind the end page.
    this.play?.abort();
    super.end();
  }

  override contentProgress(): number {
    return this.progress;
  }

  override cleanUp(): void {
    this.play?.abort();
    super.cleanUp();
    EventBus.dispatch('renderer:next:show');
    EventBus.dispatch('renderer:previous:show');
  }

  private async open(signal: AbortSignal): Promise<void> {
    const page = pageAddress();
    // A frame would show the server's error page and tell nobody.
    await untilItComes(() => patientFetch(page.href, { method: 'HEAD', signal }), signal).catch((cause) => {
      throw new Error('index.html file not found.', { cause });
    });
    lineIsBack();
    const lesson: ForeignLesson = {
      page: `index.html${page.search}`,
      folders: [['', new URL('.', page).href]],
      fetchWhole: isStreamingContent() ? (address) => fetchWhole(address, signal) : undefined,
      openFile: showLinkedFile,
      owner: { content: content.value.identifier, user: GlobalContext.user.uid ?? '', source: content.value.source },
    };
    await playOnSecondOrigin(lesson, signal, (frame, turn) => {
      this.addToGameArea(frame);
      // The app grants sound only to what shows: it would go on while the user is in another app, or takes a call.
      const unbind = onSeen((isSeen) => (frame.style.visibility = isSeen ? '' : 'hidden'));
      turn.addEventListener('abort', unbind);
      this.progress = 50;
      EventBus.dispatch('renderer:splash:hide');
      showPlainOverlay(signal);
    });
  }

  private fail(error: unknown): void {
    this.progress = 0;
    this.play?.abort();
    this.throwError(error, 'Sorry!!.. Unable to open the Game!');
  }
}

function pageAddress(): URL {
  const { basepath, appInfo = {} } = globalConfig.value;
  const folder = isbrowserpreview ? getAsseturl(content.value, 'h5p') : basepath;
  const query = Object.entries({
    contentId: content.value.identifier,
    launchData: JSON.stringify({ env: isInApp ? 'app' : 'portal', envpath: 'dev' }),
    appInfo: JSON.stringify(appInfo),
    ...(isbrowserpreview && { flavor: `t=${Date.now()}` }),
  }).map(([name, value]) => `${name}=${encodeURIComponent(value)}`);
  const page = new URL(`${folder}/index.html?${query.join('&')}`, location.href);
  if (!folder || !/^https?:$/.test(page.protocol)) throw new Error('The content has no folder.');
  return page;
}
