/*
 * Plays contents in a real page inside a frame and checks what comes out: telemetry events,
 * visible text, messages to the window, and whether the app was told to close. Most tests load a
 * player, replace parts of its window such as `fetch`, timers or the clock, and then start it, so
 * the order of those steps matters. Results arrive asynchronously and are polled for; a plain
 * check follows where the result must already be there.
 */
import { describe, expect, it, vi } from 'vitest';
import { HTML_MIMETYPE } from '../core/config';
import { addPlainLauncher, PLAIN, plainSettings, playPlain, type Untyped } from '../testing/plain-launcher';
import { contentRecord, holdSeconds, loadPlayer, play, type Play } from '../testing/play';

const SUBMIT = 'renderer:question:submitscore';
/**
 * Gives the session borders in the order sent, such as `START do_1`, `END do_1`, so a missing,
 * doubled or misplaced border shows in one comparison.
 */
const sessions = (app: Play) =>
  app.sent.filter(({ eid }) => eid === 'START' || eid === 'END').map(({ eid, object }) => `${eid} ${object.id}`);
/**
 * Opens a question and closes it at once with the score, out of a maximum of 1.
 */
const answer = ({ TelemetryService }: Untyped, id: string, score: number) =>
  TelemetryService.assessEnd(TelemetryService.assess(id, '', '', { maxscore: 1 }), { score });

describe('a play', () => {
  it('starts as the app knows it, and leaves with what was really seen', async () => {
    const app = await playPlain();
    await app.tap('Menu');
    await app.tap('Exit');
    expect(app.events('START')).toMatchObject([
      {
        actor: { id: 'asha' },
        object: { id: 'do_1', ver: '1', rollup: { l1: 'book' } },
        context: { pdata: { pid: 'quorvel.app.contentplayer' }, sid: 'session', env: 'contentplayer' },
      },
    ]);
    // Taking the last two events also proves that the exit tap is logged before the session's end,
    // and that nothing follows it.
    expect(app.sent.slice(-2).map(({ edata }) => edata)).toMatchObject([
      { id: 'pc_pelma' },
      { summary: [{ progress: 33 }] },
    ]);
    expect(app.closed).toBe(true);
  });

  it('counts no time in which nobody sees it, such as that of a phone call', async () => {
    const app = await playPlain();
    const { TelemetryService }: Untyped = app.page;
    const question = TelemetryService.assess('q1', '', '', { maxscore: 1 });
    const interrupts = () => app.events('INTERRUPT').map(({ edata }) => edata['type']);
    app.frame.style.display = 'none';
    await expect.poll(interrupts).toEqual(['BACKGROUND']);
    const { performance } = app.window;
    // Binding keeps the original function, so the mock below can call it without calling itself.
    const now = performance.now.bind(performance);
    // The clock leaps by 600,000 ms while the frame is hidden. Were that time counted, the
    // durations below would reach 600 seconds.
    vi.spyOn(performance, 'now').mockImplementation(() => now() + 600_000);
    app.frame.style.display = '';
    await expect.poll(interrupts).toEqual(['BACKGROUND', 'RESUME']);
    TelemetryService.assessEnd(question, { score: 1 });
    app.dispatch('renderer:telemetry:end');
    const durations = [...app.events('ASSESS'), ...app.events('END')].map(({ edata }) => Number(edata['duration']));
    // One ASSESS and one END. Without this check an empty list would pass the next one, since
    // `Math.max()` of nothing is -Infinity.
    expect(durations).toHaveLength(2);
    expect(Math.max(...durations)).toBeLessThan(600);
  });

  it('moves the bar with each plugin, phase by phase', async () => {
    const app = await loadPlayer({ content: contentRecord({ mimeType: PLAIN }), config: plainSettings });
    const page: Untyped = app.window;
    const shown: number[] = [];
    // Subscribing before the start catches the early steps too.
    page.splashScreen.currentProgress.subscribe((percent: number) => shown.push(percent));
    addPlainLauncher(page);
    app.start();
    await expect.poll(() => shown).toContain(100);
    // The first value noted is left out. The nine after it rise by 3 from 1, and 1 + 8 × 3 gives
    // 25.
    expect(shown.slice(1, 10)).toEqual([1, 4, 7, 10, 13, 16, 19, 22, 25]);
  });

  it('fetches no launcher but the one that it needs', async () => {
    const app = await play({
      content: contentRecord({ mimeType: 'text/x-url', contentData: { artifactUrl: 'https://a.test' } }),
    });
    await expect.poll(() => app.events('START')).toHaveLength(1);
    const scripts = app.window.performance.getEntriesByType('resource') as PerformanceResourceTiming[];
    // The largest single resource must stay below 250,000 bytes once unpacked, so a big launcher
    // that this type doesn't need would break the limit.
    expect(Math.max(...scripts.map(({ decodedBodySize }) => decodedBodySize))).toBeLessThan(250_000);
  });

  it('goes on to another content with the same settings, under its own id, folder and place', async () => {
    const app = await playPlain();
    answer(app.page, 'q1', 1);
    const next = contentRecord({
      identifier: 'do_2',
      mimeType: PLAIN,
      basePath: '/next/',
      rollup: { l1: 'book', l2: 'two' },
    });
    // The second launch names just an empty `endPage`. The checks below show that the first
    // launch's end page and `sid` survive it, and that `/next/` loses its closing slash.
    app.page.initializePreview({ metadata: next, config: { endPage: [] } });
    await expect.poll(() => sessions(app)).toEqual(['START do_1', 'END do_1', 'START do_2']);
    expect(app.events('START')[1].object.rollup).toEqual({ l1: 'book', l2: 'two' });
    expect(app.page.globalConfig).toMatchObject({
      basepath: '/next',
      sid: 'session',
      endPage: [{ template: 'assessment' }],
    });
    // The answer to q1 belonged to the first content and must not be carried into the second.
    expect(app.page.org.drovan.service.content.getTelemetryEvents()).toEqual({});
  });

  it('gives a content up when nothing of it has come for long, and can try it again', async () => {
    const app = await loadPlayer({ content: contentRecord({ mimeType: PLAIN }), config: plainSettings });
    const page: Untyped = app.window;
    addPlainLauncher(page);
    const { dispatchEvent } = page.DrovanRendererAPI;
    // The launcher never tells that its content shows.
    page.DrovanRendererAPI.dispatchEvent = () => undefined;
    const pass = holdSeconds(page);
    app.start();
    await expect.poll(() => app.events('START')).toHaveLength(1);
    // Together the two waits of 89 make 178, yet no error may come, because a resource arrives
    // between them and the count begins anew. The later 91 without any arrival is too long, so the
    // limit lies between 89 and 91.
    pass(89);
    // The observer is set up before the fetch and awaited after it, so the arrival has been
    // reported before more time passes.
    const hasCome = new Promise((resolve) => new page.PerformanceObserver(resolve).observe({ type: 'resource' }));
    await page.fetch('preview.html');
    await hasCome;
    pass(89);
    expect(app.events('ERROR')).toEqual([]);
    pass(91);
    await expect.poll(() => app.text()).toContain('Unable to open the content.');
    await expect.poll(() => app.text()).not.toContain('%');

    // Put back so that the replay can tell that its content shows; otherwise it would stall like
    // the first try.
    page.DrovanRendererAPI.dispatchEvent = dispatchEvent;
    app.dispatch('renderer:content:replay');
    await expect.poll(() => sessions(app)).toEqual(['START do_1', 'END do_1', 'START do_1']);
    expect(app.text()).not.toContain('Unable to open the content.');
  });

  it('has one heartbeat after a replay, and none for a content that is gone', async () => {
    const app = await playPlain({ config: { heartBeatTime: 12_345 } });
    const running = new Set<number>();
    const { setInterval, clearInterval } = app.window;
    // Notes the timer and returns its id, the newest entry of the set. The time is cut to a
    // thousandth, so the configured 12,345 ms becomes about 12 ms and the beat comes within the
    // test.
    app.page.setInterval = (beat: () => void, time: number) => [...running.add(setInterval(beat, time / 1000))].at(-1);
    app.page.clearInterval = (timer: number) => (running.delete(timer), clearInterval(timer));
    app.dispatch('renderer:content:replay');
    app.page.DrovanRendererAPI.getPluginObjs('plain').heartBeatEvent(true);
    await expect.poll(() => app.events('INTERACT')[0]?.edata).toMatchObject({ type: 'HEARTBEAT' });
    // The replay and the explicit call above must leave a single timer between them.
    expect(running.size).toBe(1);
    app.dispatch('renderer:launcher:clean');
    expect(running.size).toBe(0);
  });

  it('ends its session when the frame is taken away', async () => {
    const app = await playPlain();
    // Removing the frame fires `pagehide` in its page, whose handler sends the interrupt before it
    // closes the content. The events are there at once, so nothing is polled.
    app.frame.remove();
    expect(app.sent.map(({ eid }) => eid)).toEqual(['START', 'INTERRUPT', 'END']);
  });
});

describe('answers', () => {
  it('are submitted once when the content ends, and count by their last try', async () => {
    const app = await playPlain();
    answer(app.page, 'q1', 0);
    answer(app.page, 'q1', 1);
    app.dispatch('renderer:content:end');
    // The second end must not submit again.
    app.dispatch('renderer:content:end');
    expect(app.page.org.drovan.service.content.getTelemetryEvents().assess).toMatchObject({
      q1: { edata: { score: 1 } },
    });
    // Messages arrive in the order they were posted. Once this one is there, a second submission
    // would have shown up before it.
    app.window.postMessage('later');
    await expect.poll(() => app.messages).toEqual([SUBMIT, 'later']);
  });

  // The columns are whether a question was answered, whether the content reached its end, and the
  // messages expected. Both conditions must hold for a submission.
  it.each([
    ['finished', true, true, [SUBMIT]],
    ['broken off', true, false, []],
    ['finished without a question', false, true, []],
  ])('of a content that is %s', async (_, isAnswered, isFinished, messages) => {
    const app = await playPlain();
    if (isAnswered) answer(app.page, 'q1', 1);
    if (isFinished) app.dispatch('renderer:content:end');
    app.page.exitApp();
    app.window.postMessage('later');
    await expect.poll(() => app.messages).toContain('later');
    expect(app.messages).toEqual([...messages, 'later']);
  });
});

describe('failures', () => {
  it('an unknown type ends in the alert, with details and a way out', async () => {
    const app = await play({ content: contentRecord({ mimeType: 'text/odd' }) });
    await app.tap('Details');
    await expect.poll(() => app.document.querySelector('textarea')?.value).toContain("handle 'text/odd' Mimetype");
    await expect.poll(() => app.text()).not.toContain('%');
    await app.tap('Exit');
    // The list must match in length too, so the error is the sole event: no session was started,
    // and leaving ends none.
    expect(app.sent).toMatchObject([{ eid: 'ERROR', object: { id: 'do_1' }, edata: { errtype: 'CONTENT' } }]);
    expect(app.closed).toBe(true);
  });

  it('a launcher that gives up says why, as text, and reports it even when the user leaves at once', async () => {
    const app = await playPlain();
    // The `<br/>` turns into a line break while `<b>` stays visible as text. The status becomes
    // the error code '404', and the stack of 600 characters is cut to 500 in the report.
    const error = Object.assign(new Error('No <b>file</b><br/>here'), { status: 404, stack: 'x'.repeat(600) });
    app.page.DrovanRendererAPI.getPluginObjs('plain').throwError(error);
    await expect.poll(() => app.text()).toContain('No <b>file</b>\nhere');
    await app.tap('Exit');
    expect(app.events('ERROR')).toMatchObject([{ edata: { err: '404', stacktrace: 'x'.repeat(500) } }]);
    expect(app.closed).toBe(true);
  });

  it('a launcher that breaks as it starts does not leave the splash standing', async () => {
    const app = await loadPlayer({ content: contentRecord({ mimeType: PLAIN }), config: plainSettings });
    const page: Untyped = app.window;
    addPlainLauncher(page);
    // Calling the missing method throws while the launcher is starting.
    page.org.drovan.contentrenderer.baseLauncher.prototype.addToGameArea = undefined;
    app.start();
    // The anchors demand that the message and its button are all the text there is; a splash left
    // standing would add its own.
    await expect.poll(() => app.text()).toMatch(/^Sorry!!.. Unable to open the Content\s+Exit$/);
  });

  it('a web page that never opened reports no progress, since any would complete it in a course', async () => {
    const app = await play({ content: contentRecord({ mimeType: HTML_MIMETYPE, basePath: '' }) });
    await expect.poll(() => app.events('START')).toHaveLength(1);
    await app.tap('Exit');
    // One END with an empty summary, which is not the same as a progress of 0.
    expect(app.events('END').map(({ edata }) => edata['summary'])).toEqual([[]]);
  });

  it('nor does one that is left before it shows', async () => {
    const app = await loadPlayer({ content: contentRecord({ mimeType: HTML_MIMETYPE }) });
    // A promise that never settles holds the page in its loading state until the session is ended.
    app.window.fetch = () => new Promise(() => undefined);
    app.start();
    await expect.poll(() => app.events('START')).toHaveLength(1);
    app.dispatch('renderer:telemetry:end');
    expect(app.events('END').map(({ edata }) => edata['summary'])).toEqual([[]]);
  });

  it('a web page whose server never answers does not leave the splash standing', async () => {
    const content = contentRecord({ mimeType: HTML_MIMETYPE, isAvailableLocally: false });
    const app = await loadPlayer({ content });
    const { performance, setTimeout } = app.window;
    const now = performance.now.bind(performance);
    let ahead = 0;
    performance.now = () => now() + ahead;
    // The half minute that it waits for a word is over at once.
    const wait = (run: () => void, time: number) => {
      const leap = time === 30_000 ? time : 0;
      ahead += leap;
      return setTimeout(run, time - leap);
    };
    Object.assign(app.window, { setTimeout: wait });
    // Settles solely when the caller aborts, as with a server that accepts the request and stays
    // silent.
    app.window.fetch = (_, init) =>
      new Promise((__, reject) => init?.signal?.addEventListener('abort', () => reject(new Error('aborted'))));
    app.start();
    await expect.poll(() => app.text()).toMatch(/^Sorry!!.. Unable to open the Game!\s+Exit$/);
  });

  it.each(['application/epub', 'application/pdf', HTML_MIMETYPE])(
    'a stream of type %s says that there is no connection',
    async (mimeType) => {
      const streamingUrl = 'https://platform.example/lesson';
      const record = { mimeType, basePath: streamingUrl, isAvailableLocally: false, contentData: { streamingUrl } };
      const app = await loadPlayer({ content: contentRecord(record) });
      // `onLine` is a getter without a setter, so it can't be assigned; an own property hides it.
      Object.defineProperty(app.window.navigator, 'onLine', { value: false });
      app.window.fetch = () => Promise.reject(new TypeError('Failed to fetch'));
      app.start();
      await expect.poll(() => app.text()).toContain('Internet not available. Please connect and try again.');
    },
  );

  it('a launch that cannot be read closes the player, and the app says so', async () => {
    const app = await loadPlayer({ content: contentRecord({ mimeType: PLAIN }) });
    // Broken JSON as the metadata; the cast gets it past the type check.
    app.window.initializePreview({ metadata: '{' } as never);
    await expect.poll(() => app.closed).toBe(true);
    expect(app.toasts).toEqual(['There is no content available. You can always download !']);
  });

  it('an operation that the app lacks rejects', async () => {
    const { page } = await playPlain();
    await expect(page.org.drovan.service.content.getContentBody('do_1')).rejects.toThrow('not offered');
    await expect(page.org.drovan.service.content.getRelatedContent()).rejects.toThrow('Content is not available.');
  });
});

describe('plugins from outside', () => {
  // The numeric version 1 becomes the folder version `1.0`, as in `guest-1.0`.
  const guest = { id: 'guest', ver: 1, type: 'plugin' };

  it('are loaded from a repository beside the page', async () => {
    const app = await playPlain({ config: { repos: 'testing/plugins', plugins: [guest] } });
    expect(app.text()).toContain('A guest of A lesson');
  });

  it.each(['content-plugins', '/_app_file_/plugins', 'testing/../../plugins', 'http://localhost:1/content-player'])(
    'that are not found below "%s" are reported, and the content plays',
    async (repos) => {
      const app = await loadPlayer({
        content: contentRecord({ mimeType: PLAIN }),
        config: { ...plainSettings, repos, plugins: [guest] },
      });
      const asked: string[] = [];
      // Notes each address and answers 404, so the test can tell a plugin that was sought in vain
      // from one that was never asked for.
      app.window.fetch = async (url) => (asked.push(String(url)), new Response('', { status: 404 }));
      addPlainLauncher(app.window);
      app.start();
      await expect.poll(() => app.events('START')).toHaveLength(1);
      expect(app.events('ERROR')).toMatchObject([
        { edata: { errtype: 'PLUGIN', plugin: { id: 'guest', ver: '1.0' } } },
      ]);
      // The first repository is asked for the manifest. The other three must be turned down before
      // any fetch goes out.
      expect(asked).toEqual(repos === 'content-plugins' ? ['content-plugins/guest-1.0/manifest.json'] : []);
    },
  );

  it('show a collection, which no launcher plays', async () => {
    const app = await loadPlayer({ content: contentRecord({ mimeType: 'application/vnd.drovan.content-collection' }) });
    const page: Untyped = app.window;
    const shelf = page.Plugin.extend({
      initialize: () => page.EventBus.on('renderer:collection:show', () => page.document.body.append('The shelf')),
    });
    const manifest = { id: 'org.drovan.collection', ver: '1.0' };
    const load = async () => ({ default: shelf });
    // Entered before the start, so the manager finds it among the packaged plugins and makes its
    // instance, whose `initialize` adds the listener in time.
    page.org.drovan.pluginframework.pluginManager.packaged.set(manifest.id, { manifest, load });
    app.start();
    await expect.poll(() => app.text()).toContain('The shelf');
  });

  it('cannot run text as code', async () => {
    const app = await playPlain();
    const script = Object.assign(app.document.createElement('script'), { textContent: 'window.hasRun = true' });
    // An inline script would run during this very call, so the next line need not wait.
    app.document.head.append(script);
    expect(app.page.hasRun).toBeUndefined();
    // `Function` is taken from the framed page, so that page's policy decides and not the test's
    // own.
    expect(() => app.page.Function('return 1')).toThrow(/Content Security Policy/);
  });
});
