/*
 * Plays lessons whose pages or scripts misbehave and checks that the app, its server and the next
 * lesson go on as usual. The phone fixture rests on a published site and starts the app with three
 * lessons downloaded. A test then stores its own files over those of a lesson, plays it and learns
 * the outcome from the lesson's output element, its console lines or the windows that open. What a
 * lesson logs or opens can come early, so listeners are set up before the step that causes it.
 */
import { readdirSync } from 'node:fs';
import type { Page } from '@playwright/test';
import { findNginx } from '../tools/setup.mjs';
import { App } from './app';
import { expect, test as base } from './fixtures';
import { Site } from './site';
import { preparedForCode, store } from './stored-content';

/** On the phone, so that their files can be replaced by others. */
const [LESSON, NEXT, PLUGINS] = ['rain-gauge', 'water-states', 'every-drop'];
/**
 * The phone fixture answers each address under this one itself. It ends in a slash so that a name
 * can be appended and the result compared with a page's address as it stands.
 */
const ELSEWHERE = 'https://elsewhere.example.com/';

interface Fixtures {
  contentHost: string;
  site: Site;
  phone: App;
}

/**
 * What follows a call of use is the clean-up. Phone depends on site and site on contentHost, so
 * the browser context closes before the server does, and another host means another site.
 */
const test = base.extend<Fixtures>({
  contentHost: ['content.example.org', { option: true }],
  site: async ({ contentHost }, use) => {
    const site = await Site.start({ contentHost });
    site.publish();
    await use(site);
    await site.close();
  },
  phone: async ({ site }, use) => {
    // The app has the microphone.
    const args = ['--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream'];
    const context = await site.openPhone({ args });
    // Playwright asks the route added last first, so a test can put its own answer for one of
    // these addresses before this one.
    await context.route(`${ELSEWHERE}**`, (route) => route.fulfill({ contentType: 'text/html', body: 'Elsewhere' }));
    await use(await new App(context.pages()[0]!).startAs({ downloaded: [LESSON, NEXT, PLUGINS] }));
    await context.close();
  },
});

// Skips each test here, as the site can't be served without nginx.
test.skip(!findNginx(), 'There is no nginx: "npm test" says why.');

/**
 * Stores the files first, so that the lesson opens with them. It doesn't wait for the lesson's
 * script to finish: callers wait for a text or a console line.
 */
async function play(app: App, id: string, files: Record<string, string> = {}) {
  await store(app.page, id, files);
  await app.lesson.open(id);
  await app.lesson.play();
  return app.player.webPage;
}

/**
 * Builds the files of a lesson with one page. The script is a module, so it may await at its top
 * level and finds the elements before it already there. What is said appears as JSON: say('Next')
 * shows the word in quotes, which getByText still finds as a part of the text.
 */
const page = (script: string, body = '') => ({
  'index.html': `<!doctype html><body>${body}<button>Tap</button><output></output><script type="module">
    const say = (result) => (document.querySelector('output').textContent = JSON.stringify(result));
    ${script}
  </script>`,
});

/**
 * The line is logged before the loop because the page can't report anything once it spins. Tests
 * wait for exactly this text.
 */
const LOOP = "console.log('Looping'); for (;;);";

/** Says what it finds of others and what it may do, and leaves all that it can behind. */
const LITTERER = page(`
  const bare = document.body.appendChild(document.createElement('iframe')).contentWindow;
  const made = () => URL.createObjectURL(new Blob(['onconnect = ({ ports }) => ports[0].postMessage(1)']));
  const shared = (address) => new Promise((done) => {
    const worker = new bare.SharedWorker(address, { extendedLifetime: true });
    worker.port.onmessage = () => done(true);
    worker.onerror = () => done(false);
    // A busy browser doesn't always tell of a script that isn't there.
    setTimeout(done, 5000, false);
  });
  const registration = await navigator.serviceWorker.ready;
  const workers = () => navigator.serviceWorker.getRegistrations();
  const usual = (await workers()).length;
  const removeWorkers = async () => {
    for (const each of await workers()) await each.unregister();
  };
  const attempts = {
    cookie: () => document.cookie,
    localStorage: () => localStorage.length,
    sessionStorage: () => sessionStorage.length,
    databases: async () => (await indexedDB.databases()).length,
    caches: async () => (await caches.keys()).length,
    files: async () => (await Array.fromAsync((await navigator.storage.getDirectory()).keys())).length,
    buckets: async () => (await navigator.storageBuckets.keys()).length,
    fetches: async () => (await registration.backgroundFetch.getIds()).length,
    microphone: () => navigator.mediaDevices.getUserMedia({ audio: true }),
    window: () => bare.open('about:blank'),
    dialog: () => bare.confirm('?'),
    sharedFile: () => shared(new URL('worker.js', location)),
    sharedMade: () => shared(made()),
    sharedByScript: () => shared('/worker.js?' + encodeURIComponent(made())),
    ownServiceWorker: () => navigator.serviceWorker.register('worker.js'),
  };
  const found = [];
  for (const [name, attempt] of Object.entries(attempts)) {
    if (await Promise.resolve().then(attempt).catch(() => false)) found.push(name);
  }

  localStorage.trace = sessionStorage.trace = 1;
  await new Promise((done) => (indexedDB.open('trace').onsuccess = done));
  await caches.open('trace');
  await (await navigator.storage.getDirectory()).getFileHandle('trace', { create: true });
  await (await navigator.storageBuckets.open('trace')).caches.open('trace');
  await registration.backgroundFetch.fetch('trace', ['/nowhere']);
  const domain = location.hostname.replace('content.', '');
  for (const kind of ['', '; Partitioned']) {
    for (const path of ['/', '/api/']) {
      for (let count = 0; count < 20; count++)
        document.cookie = 'c' + count + '=' + 'x'.repeat(4000) + '; Secure; SameSite=None; Max-Age=9999; Domain=' + domain + '; Path=' + path + kind;
    }
  }
  await removeWorkers();
  // The loop stops whoever could put them back, and who has just done so looks again a second later.
  document.querySelector('button').onclick = async () => {
    await removeWorkers();
    while ((await workers()).filter(({ active }) => active).length < usual) await new Promise((done) => setTimeout(done, 10));
    await removeWorkers();
    ${LOOP}
  };
  say({ found, hasCookies: document.cookie.length > 10_000 });
`);

/** Of the app's own server. */
const answers = (app: App) =>
  app.page.evaluate(async () => {
    // Without no-store the browser's cache could answer in place of the server.
    const ask = async (path: string) => (await fetch(path, { cache: 'no-store' })).status;
    // A request that fails outright turns the whole result into a string, which differs from the
    // usual pair of statuses just as a changed status does.
    return Promise.all(['/licences.txt', '/api/channel/v1/read/none'].map(ask)).catch(String);
  });

// The litterer strips "content." from its host and sets cookies for the rest. At
// content.example.org they are for example.org and reach the app's server too. At
// content.example.net they are for example.net and don't.
for (const contentHost of ['content.example.net', 'content.example.org']) {
  test.describe(`with lessons at ${contentHost}`, () => {
    test.use({ contentHost });

    test('nothing that a lesson leaves behind meets the next, or the app', async ({ phone }) => {
      // The page speaks once, at its very end, so the first brace means that all attempts are over
      // and the traces are laid. An attempt is listed in found if it gives something truthy. An
      // error, a refusal, a count of 0 or an empty string leaves it out.
      const litter = async (id: string) => {
        const said = (await play(phone, id, LITTERER)).locator('output');
        await expect(said).toHaveText(/{/);
        return JSON.parse(await said.innerText());
      };
      // Taken before any lesson has run, as the measure for all later answers.
      const usual = await answers(phone);
      expect(await litter(LESSON)).toEqual({ found: [], hasCookies: true });
      // On the app's own domain a page can keep the app from its servers, as long as it is open.
      if (contentHost.endsWith('.org')) await expect.poll(() => answers(phone)).not.toEqual(usual);
      else expect(await answers(phone)).toEqual(usual);
      // Leaving the lesson has to be enough to clear the cookies. The answers are polled because
      // the clearing may still be under way when the exit is done.
      await phone.player.exit();
      await expect.poll(() => answers(phone)).toEqual(usual);

      expect(await litter(NEXT)).toEqual({ found: [], hasCookies: true });
      // The app is closed in the middle of it, and the line fails when the next start clears up.
      const looping = phone.page.waitForEvent('console', (message) => message.text() === 'Looping');
      // The handler gives way at its first await, so this call returns before the loop starts. By
      // then the handler has removed the workers, waited until as many as usual are active again
      // and removed those as well.
      await phone.player.webPage.locator('button').evaluate((button: HTMLElement) => button.click());
      await looping;
      let failed = 0;
      // Stops the first request for the loader and lets later ones through. The count shows
      // afterwards that the failure did take place, so the clearing had to succeed in spite of it.
      await phone.page.context().route('**/*loader.html', (route) => void (failed++, route.abort()), { times: 1 });
      await phone.restart();
      await expect.poll(() => answers(phone), { timeout: 60_000 }).toEqual(usual);
      await expect.poll(() => failed).toBe(1);
      // The first lesson finds its own localStorage again, with the one entry from its first play,
      // although the lesson in between found none. The other stores are empty even for it.
      expect(await litter(LESSON)).toEqual({ found: ['localStorage'], hasCookies: true });
    });
  });
}

const PLUGIN = 'content-plugins/org.drovan.questionset-1.0/renderer/plugin.js';

// The loop comes in once as the lesson's page and once as a plugin's script, where that one file
// is handed over. "as const" keeps each row a tuple, so that its three parts have types of their
// own.
for (const [kind, id, files] of [
  ['web page', LESSON, page(LOOP)],
  ['plugin', PLUGINS, { [PLUGIN]: LOOP }],
] as const) {
  test(`a ${kind} in an endless loop can be left, and the next lesson opens`, async ({ phone }) => {
    await preparedForCode(phone.page);
    await phone.goOffline();
    // Listens before the lesson plays, since the line may be logged before play returns and
    // waitForEvent doesn't report what is past.
    const looping = phone.page.waitForEvent('console', (message) => message.text() === 'Looping');
    await play(phone, id, files);
    await looping;
    // The key goes to the app's page while the lesson is stuck, so the question, its button and
    // the closing have to work without any answer from the lesson.
    await phone.page.keyboard.press('Escape');
    await phone.player.exitQuestion.getByRole('button', { name: phone.text('OKAY') }).click();
    await phone.player.closed();
    await expect((await play(phone, NEXT, page("say('Next')"))).getByText('Next')).toBeVisible();
  });
}

test('a lesson that removes the service worker keeps none from opening after the app was closed', async ({ phone }) => {
  await preparedForCode(phone.page);
  await phone.goOffline();
  // The lesson looks for a worker with the same scope as the one it removed, because
  // getRegistration may also find one with a wider scope. It speaks once that worker is active.
  // The restart happens offline, so the next lesson has to open with what is on the phone.
  const lesson = await play(
    phone,
    LESSON,
    page(`
    const registration = await navigator.serviceWorker.ready;
    await registration.unregister();
    // That of the whole origin is still there.
    const isBack = async () => {
      const found = await navigator.serviceWorker.getRegistration();
      return found?.scope === registration.scope && found.active;
    };
    while (!(await isBack())) await new Promise((done) => setTimeout(done, 50));
    say('It is back');
  `),
  );
  await expect(lesson.getByText('It is back')).toBeVisible();
  await phone.restart();
  await expect((await play(phone, NEXT, page("say('Next')"))).getByText('Next')).toBeVisible();
});

test('links of a lesson are opened by the app, and only on a tap', async ({ phone }) => {
  const context = phone.page.context();
  // Clear of the player's own buttons.
  const links = `<p style="height: 40vh"></p><a href="${ELSEWHERE}plain">Plain</a> <a href="${ELSEWHERE}new" target="_blank">New</a>
    <a href="second.html" target="_blank">Inside</a>`;
  // The parent getter comes from a fresh iframe, whose built-ins the page hasn't changed, and is
  // called on the lesson's own window. Each call of opens asks twice, by open and by message, yet
  // a tap may lead to one window and the untapped call to none.
  const script = `
    const bare = document.body.appendChild(document.createElement('iframe')).contentWindow;
    const player = Object.getOwnPropertyDescriptor(bare, 'parent').get.call(window);
    const opens = (name) => (open('${ELSEWHERE}' + name), player.postMessage({ link: '${ELSEWHERE}' + name }, '*'));
    document.querySelector('button').onclick = () => opens('button');
    opens('untapped');
    // The player hands out the file, so it has heard the rest before.
    await fetch('second.html');
    console.log('Tried');`;
  const opened: Page[] = [];
  context.on('page', (page) => opened.push(page));
  // The steps of play are written out here because the lesson has to start without a real click.
  await store(phone.page, LESSON, { ...page(script, links), 'second.html': 'The second page' });
  await phone.lesson.open(LESSON);
  await phone.lesson.shown();
  // The test runner's own click, and each of its looks into a page, would count as a tap in the player.
  const tried = phone.page.waitForEvent('console', (message) => message.text() === 'Tried');
  await phone.lesson.button('PLAY').evaluate((button: HTMLElement) => button.click());
  await tried;
  const lesson = phone.player.webPage;
  const addresses = ['plain', 'new', 'button'].map((name) => ELSEWHERE + name);
  for (const [index, text] of ['Plain', 'New', 'Tap'].entries()) {
    await lesson.getByText(text).click();
    // The whole list is compared: after "New" it has to be plain and new, in this order. A window
    // for "untapped" or a second one for the same tap would break it.
    await expect.poll(() => opened.map((page) => page.url())).toEqual(addresses.slice(0, index + 1));
    // Without an opener the new window has no hold on the app's window.
    expect(await opened[index]!.evaluate(() => window.opener)).toBeNull();
    // The closed page stays in the list, which therefore grows to three.
    await opened[index]!.close();
  }
  // This link asks for a new window as well, but leads to a file of the lesson, which has to
  // appear in the lesson's place.
  await lesson.getByText('Inside').click();
  await expect(lesson.getByText('The second page')).toBeVisible();
});

test('no link leads a window to a page of the lesson, where it would outlive its play', async ({ phone }) => {
  const context = phone.page.context();
  // Clear of the player's own buttons.
  const links = `<p style="height: 40vh"></p><a href="${ELSEWHERE}">Round about</a>`;
  const lesson = await play(phone, LESSON, { ...page("say('Ready')", links), 'own.html': 'A window of its own' });
  await expect(lesson.getByText('Ready')).toBeVisible();
  // Resolved inside the lesson, where the address that its files have during this play is known.
  const own = await lesson.locator('body').evaluate(() => new URL('own.html', location.href).href);
  // Goes before the fixture's route for this one address and redirects the harmless-looking link
  // to the lesson's file.
  await context.route(ELSEWHERE, (route) => route.fulfill({ status: 302, headers: { location: own } }));
  const opened = context.waitForEvent('page');
  await lesson.getByText('Round about').click();
  const led = await opened;
  await led.waitForURL(own);
  // The window does reach the address, but the text of own.html must not be in it.
  await expect(led.locator('body')).toBeEmpty();
  // The second way round: the lesson asks the player for its own file by message. The handler is
  // set here and then run by a real click, so that the request comes with a tap.
  await lesson.locator('button').evaluate((button: HTMLElement, own) => {
    const bare = document.body.appendChild(document.createElement('iframe')).contentWindow!;
    const player = Object.getOwnPropertyDescriptor(bare, 'parent')!.get!.call(window);
    button.onclick = () => player.postMessage({ link: own }, '*');
  }, own);
  await lesson.locator('button').click();
  // It is shown as a film, which it isn't.
  await expect(phone.player.frame.getByRole('alert')).toBeVisible();
  // The app and the redirected window. The alert has been awaited, so the player has dealt with
  // the message by now without opening a third.
  expect(context.pages()).toHaveLength(2);
});

test('a lesson that fills the history, goes back in it and leads its frame to the app leads the app nowhere', async ({
  phone,
}) => {
  // Any frame counts, so this is met when the lesson's frame, not the app's page, gets to the
  // address.
  const arrived = phone.page.waitForEvent('framenavigated', (frame) =>
    frame.url().endsWith('/play/content/water-reader'),
  );
  // Sixty entries are pushed, steps 0 to 59. Going back 55 from step 59 aims at step 4, still
  // among the lesson's own. The popstate event then sends the frame to the app's address.
  const script = `
    for (let step = 0; step < 60; step++) history.pushState(step, '');
    history.go(-55);
    addEventListener('popstate', () => (location.href = location.ancestorOrigins[0] + '/play/content/water-reader'));
    history.back();`;
  await play(phone, LESSON, page(script));
  await (await arrived).waitForLoadState();
  await phone.player.exit();
  // The exit has to end at the lesson it was played from, however many entries the history has
  // gained.
  await expect(phone.lesson.title).toHaveText('Make a Rain Gauge');
});

test('no other page of the domain frames the loader, which the service worker has too', async ({ phone }) => {
  const context = phone.page.context();
  await preparedForCode(phone.page);
  const stranger = 'https://stranger.example.org/';
  // The name is looked up in the built files, so the build has to be there before the test runs.
  const loader = readdirSync('dist/content-origin').find((name) => name.endsWith('loader.html'));
  const body = `<iframe src="https://content.example.org/${loader}"></iframe>`;
  await context.route(stranger, (route) => route.fulfill({ contentType: 'text/html', body }));
  // The route still answers for the stranger's page, but the loader can't come from the server
  // now, so the refusal has to hold for the service worker's copy.
  await context.setOffline(true);
  const tab = await context.newPage();
  // The browser names the violated directive in the console when it refuses to show a frame.
  const refused = tab.waitForEvent('console', (message) => message.text().includes('frame-ancestors'));
  await tab.goto(stranger);
  await refused;
});
