import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { lessons } from '../content/library';
import { filesOf } from '../content/payloads';
import { type Call, FileReply, Reply, type Route } from '../http';

/** The platform serves the same page that the player carries. It is found from the project's root. */
const EMBED_PAGE = 'content-player/coreplugins/org.drovan.youtuberenderer-1.0/renderer/assets/youtube.html';
const STAND_IN = '/_test/video-service';
const EMBED_PATH = '/content/preview/youtube.html';
const HTML = { 'Content-Type': 'text/html; charset=utf-8' };

/** As much of the service's player interface as the embed page uses. */
const PLAYER_INTERFACE = `
  window.YT = {
    Player: class {
      constructor(id, { events }) {
        const report = (name, data) => events[name]({ target: this, data });
        const waiting = setInterval(() => {
          this.video = document.getElementById(id).contentDocument.querySelector('video');
          if (!this.video?.duration) return;
          clearInterval(waiting);
          for (const [type, state] of [['ended', 0], ['playing', 1], ['pause', 2], ['waiting', 3]])
            this.video.addEventListener(type, () => (type === 'pause' && this.video.ended) || report('onStateChange', state));
          report('onReady', null);
          report('onStateChange', -1);
          report('onPlaybackQualityChange', 'medium');
        }, 20);
      }
      playVideo() { this.video.play().catch(() => {}); }
      pauseVideo() { this.video?.pause(); }
      getDuration() { return this.video.duration; }
      getCurrentTime() { return this.video.currentTime; }
    },
  };
  onYouTubeIframeAPIReady();`;

const FILM_PAGE = `<!doctype html><title>Video</title><body style="margin: 0; background: #000">
  <video src="${STAND_IN}/film" controls preload="auto" style="display: block; width: 100%; height: 100vh"></video>`;

/** What the second origin serves of this. */
export const isOfVideoService = (path: string): boolean => path === EMBED_PATH || path.startsWith(`${STAND_IN}/`);

/** With `isStandIn` the embed page plays a film of this server, whatever the id: tests call nobody. */
export function videoServiceRoutes(isStandIn: boolean): Route[] {
  const embedPage = ({ url, origin, contentOrigin }: Call) => {
    // This platform shares the app's origin, where the video service's script could read the user's tokens.
    if (origin !== contentOrigin) {
      const query = new URLSearchParams({ origin: contentOrigin, id: url.searchParams.get('id') ?? '' });
      return new Reply(302, '', { Location: `${contentOrigin}${EMBED_PATH}?${query}` });
    }
    const page = readFileSync(join(process.cwd(), EMBED_PAGE), 'utf8');
    return new Reply(200, isStandIn ? page.replace(/(?<=name="video-service" content=")[^"]*/, STAND_IN) : page, HTML);
  };
  const standIn: Route[] = [
    [
      `GET ${STAND_IN}/iframe_api`,
      'open',
      () => new Reply(200, PLAYER_INTERFACE, { 'Content-Type': 'text/javascript' }),
    ],
    [`GET ${STAND_IN}/embed/:id`, 'open', () => new Reply(200, FILM_PAGE, HTML)],
    [`GET ${STAND_IN}/film`, 'open', () => new FileReply(filesOf(lessons.get('birds')!)['birds.webm'], 'video/webm')],
  ];
  return [[`GET ${EMBED_PATH}`, 'open', embedPage], ...(isStandIn ? standIn : [])];
}
