import { EventBus } from '../../../core/event-bus';
import { content, globalConfig, Renderer } from '../../../core/state';
import { AppLables } from '../../../core/texts';
import { isGuest, isInApp } from '../../../host/page';
import { preloadControllerFiles } from '../../../lesson/controllers';
import { textIn, themeOf } from '../../../lesson/document/files';
import type { ThemeRecord } from '../../../lesson/document/types';
import { GuestLesson } from '../../../lesson/guest/guest-lesson';
import { pluginsOf, pluginsToPlay } from '../../../lesson/guest/plugins';
import { declareFonts, loadFontsFor } from '../../../lesson/media/fonts';
import { installRenderer, RunningLesson } from '../../../lesson/renderer';
import { BaseLauncher, UNREADABLE } from '../../../player/base-launcher';
import { pluginManager } from '../../../player/plugins/plugin-manager';
import manifest from '../manifest.json';
import { LessonFiles } from './lesson-files';

/** Milliseconds after which a line counts as dead. */
const MAX_READ_TIME = 60_000;
/** Milliseconds after which a lesson begins in the phone's own fonts. */
const MAX_FONT_TIME = 8000;

const pause = (time: number) => new Promise<void>((resolve) => setTimeout(resolve, time));

/** Plays interactive lessons. Every play, a replay too, begins with a `Renderer` of its own. */
export default class LessonLauncher extends BaseLauncher {
  override readonly _constants = {
    mimeType: manifest.mimeTypes,
    events: { launchEvent: 'renderer:launch:vkml' },
  } as const;

  private lesson?: RunningLesson | GuestLesson;

  override initLauncher(): void {
    installRenderer();
    declareFonts((file) => this.resource(`renderer/fonts/${file}.woff2`));
    EventBus.on(this._constants.events.launchEvent, () => this.start());
    EventBus.on('renderer:content:start', () => {
      if (!this.sleepMode) EventBus.dispatch('renderer:navigation:load', { tempName: '' });
    });
  }

  override start(): void {
    super.start();
    const lesson = (Renderer.value = this.lesson = new RunningLesson());
    this.open(lesson).catch((cause: unknown) => {
      if (!lesson.signal.aborted) this.throwError(new Error(UNREADABLE, { cause }));
    });
  }

  /** Nothing goes on playing or moving behind an end page. */
  override end(): void {
    super.end();
    if (EventBus.hasEventListener('renderer:endpage:show')) this.lesson?.stop();
  }

  override cleanUp(): void {
    super.cleanUp();
    this.lesson?.cleanUp();
    this.lesson = undefined;
  }

  override contentProgress(): number {
    const progress = this.lesson?.theme?.progress ?? 0;
    // Rounding must not complete a lesson.
    return progress < 100 ? Math.min(this.progres(progress, 100), 99) : 100;
  }

  private async open(lesson: RunningLesson): Promise<void> {
    const folder = (globalConfig.value.basepath ?? '').replace(/\/+$/, '');
    const source = new LessonFiles();
    const fetchFile = (address: string) => source.fetchNeeded(address, lesson.signal);
    // START leaves on the next turn, and must come before the first IMPRESSION.
    const [data] = await Promise.all([readDocument(folder, fetchFile), pause(0)]);
    lesson.signal.throwIfAborted();
    const isHere = (id: string) => pluginManager.packaged.has(id) || pluginManager.isPluginDefined(id);
    const plugins = pluginsOf(data, isHere);
    const toPlay = await pluginsToPlay(plugins, folder, fetchFile);
    lesson.signal.throwIfAborted();
    if (!isGuest && toPlay.length)
      return this.playAsGuest(new GuestLesson(data, folder, plugins.named, source, (cause) => this.refuse(cause)));
    // On a guest's page all plugins have been loaded that the package has.
    const missing = plugins.needed.filter((id) => toPlay.includes(id));
    if (missing.length) throw new Error(`No plugin has brought ${missing.join(', ')}.`);
    const files = await Promise.race([preloadControllerFiles(data, folder), pause(MAX_READ_TIME)]);
    await Promise.race([loadFontsFor([data, files]), pause(MAX_FONT_TIME)]);
    lesson.signal.throwIfAborted();
    lesson.play(data, folder);
  }

  /** Foreign code stays out of this page. */
  private playAsGuest(lesson: GuestLesson): void {
    this.lesson?.cleanUp();
    Renderer.value = this.lesson = lesson;
    void lesson.play();
  }

  /** What can't be played doesn't count as seen, however far it came. */
  private refuse(cause: unknown): void {
    this.lesson?.cleanUp();
    this.lesson = undefined;
    this.throwError(new Error(AppLables.incompleteLesson, { cause }));
  }
}

/** A preview is given the document. In the app it is read from the lesson's folder: what is handed over may be stale. */
async function readDocument(folder: string, fetchFile: (address: string) => Promise<Response>): Promise<ThemeRecord> {
  const { body } = content.value;
  if (!isInApp && body && Object.keys(body).length) return themeOf(structuredClone(body));
  const read = async (name: string) => themeOf(await textIn(await fetchFile(`${folder}/${name}`)));
  // The app hands over a record only for a lesson without markup: asking for that would be a request that fails.
  const hasNoMarkup = !!body && typeof body === 'object' && Object.keys(body).length > 0;
  const [first, second] = hasNoMarkup ? ['index.json', 'index.vkml'] : ['index.vkml', 'index.json'];
  return read(first).catch(() => read(second));
}
