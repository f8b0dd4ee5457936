/*
 * Runs whole scans against a faked camera, server and browser, and checks the route, alert, toast
 * and telemetry that come out. The usual order is to set what the camera shows, open the profile
 * settings page and tap the scan button. scan() does these three steps in one, while tests that
 * change the network state or need the camera's handle take them one by one. A tap returns before
 * the scan is settled, so the checks wait for what should appear.
 */
import { type Route, Router } from '@angular/router';
import { PageId, RouterLinks } from '@src/app/constants';
import { button, control, openScreen, see, seeNo, server, type TestApp } from '@src/testing';
import { expect, onTestFinished, test, vi } from 'vitest';
import { useCamera } from '../../tests/camera';
import { QuorvelQRScanner } from './quorvelqrscanner.service';

const REASON = 'Quorvel uses it to scan the codes in your textbooks.';
const SCANNER = 'qr-code-scanner';
const scannerView = control('dialog', 'Scan a code');

/**
 * Stops the scanner when the test ends, so that one left open, as in the prefetch test, doesn't
 * last into the next test.
 */
async function openBoardScreen(): Promise<TestApp> {
  const app = await openScreen(RouterLinks.PROFILE_SETTINGS, { user: 'newcomer' });
  const scanner = app.inject(QuorvelQRScanner);
  onTestFinished(() => scanner.stopScanner());
  return app;
}

/**
 * Resolves after the tap, not after the scan: the caller has to wait for an outcome itself, such
 * as a route or an alert.
 */
async function scan(text: string): Promise<TestApp> {
  useCamera().show(text);
  const app = await openBoardScreen();
  await button('Tap to scan').click();
  return app;
}

test('a link that the app has shared opens its lesson', async () => {
  // The last part of the path, paper-boat, becomes the content's identifier, and the link's origin
  // without path or query becomes the "Source" entry.
  const app = await scan('https://school.example/play/content/paper-boat?referrer=utm_source%3Dmobile');
  await app.expectRoute(RouterLinks.CONTENT_DETAILS, {
    content: { identifier: 'paper-boat' },
    corRelation: [
      { id: 'paper-boat', type: 'qr' },
      { id: 'https://school.example', type: 'Source' },
    ],
    source: 'profile-settings',
    shouldGenerateEndTelemetry: true,
  });
  await app.expectTelemetry(
    { eid: 'IMPRESSION', subtype: 'qr-code-scan-initiate', pageId: 'profile-settings', env: 'onboarding' },
    { eid: 'START', pageId: SCANNER },
    { subtype: 'qr-code-scan-success', values: { action: 'ContentDetail', compatibile: 1, networkAvailable: 'Y' } },
    { eid: 'IMPRESSION', subtype: 'qr-code-valid' },
  );
});

test('the page that most codes lead to is fetched while the user aims', async () => {
  // With no code to read, the scanner stays open, so the fetch seen below can't come from opening
  // a result.
  useCamera().show();
  const app = await openBoardScreen();
  // find() hands out the object that the router's configuration holds, not a copy, so the spy sits
  // on the route that is really loaded.
  const search = app.inject(Router).config.find(({ path }) => path === RouterLinks.SEARCH)!;
  const fetched = vi.spyOn(search as Required<Route>, 'loadComponent');
  onTestFinished(() => fetched.mockRestore());
  await button('Tap to scan').click();
  await see(scannerView);
  expect(fetched).toHaveBeenCalled();
});

// The status decides the text: 404 means a foreign code, while 500, or a 200 without the content,
// asks for another try. The last row keeps the 404 of the first and differs in being offline,
// which shows that the missing network outranks the status.
test.each([
  ["doesn't exist", true, 404, "It isn't a code of this app. Please scan a code from your textbook."],
  ["isn't answered for by the server", true, 500, 'This could not be loaded. Please try again.'],
  ['is answered for by something on the way', true, 200, 'This could not be loaded. Please try again.'],
  ["can't be reached", false, 404, 'You are offline. Connect to the internet and try again.'],
])('a link whose content %s says so', async (_, isOnline, status, text) => {
  server.fail('/api/content/v1/read', status);
  useCamera().show('https://school.example/play/content/no-such-lesson');
  const app = await openBoardScreen();
  app.setOnline(isOnline);
  await button('Tap to scan').click();
  await app.expectToast(text);
});

test('who goes back while a code is read stays on the page, and can scan again', async () => {
  // Holding the form request keeps the loading dialog open, because the text can't be told to be a
  // textbook's code before the pattern is there.
  const release = server.hold('/api/data/v1/form/read');
  const app = await scan('WA7E03');
  await see(control('dialog', 'Loading'));
  app.pressBack();
  await seeNo(control('dialog', 'Loading'));
  // The late answer of the abandoned scan arrives now and must not navigate. The camera still
  // shows WA7E03, so the second scan is the one that leads to the search page.
  release();
  await button('Tap to scan').click();
  await app.expectRoute(RouterLinks.SEARCH);
  await app.goBack();
  await app.expectRoute(RouterLinks.PROFILE_SETTINGS);
});

test('a script gets the alert and opens nothing; the camera is off, and the next scan starts', async () => {
  const opened = vi.spyOn(window, 'open');
  onTestFinished(() => opened.mockRestore());
  const camera = useCamera();
  // The text ends like a certificate's link, /certs/42, but has a script scheme, so judging by the
  // path alone would open it.
  camera.show('javascript:alert(1)//certs/42');
  const app = await openBoardScreen();
  await button('Tap to scan').click();
  await see("This code can't be used");
  await button('OK').click();
  await app.expectTelemetry(
    { values: { action: 'UNKNOWN', compatibile: 0 } },
    { eid: 'END' },
    { subtype: 'qr-code-invalid' },
  );
  expect(opened).not.toHaveBeenCalled();
  expect(camera.lights()).toEqual([false]);

  // Without a code in view, the scanner stays open long enough for its own button to be pressed.
  camera.show();
  await button('Tap to scan').click();
  await button('I have no code').click();
  await see(button('Continue'));
  await app.expectTelemetry({ subtype: 'no-qr-code-clicked' }, { eid: 'END', pageId: SCANNER });
});

test("a pattern of the platform that doesn't compile makes a code unknown", async () => {
  // The group and the character class are never closed, so building a RegExp from this throws. The
  // pattern did arrive, though, so the outcome is the alert for unknown codes and not a loading
  // error.
  const fields = [{ code: 'zorvcode', values: '(?<quorvel>[' }];
  server.answer('/api/data/v1/form/read', { result: { form: { data: { fields } } } });
  await scan('WA7E03');
  await see("This code can't be used");
  await seeNo(scannerView);
});

test.each([
  [true, 'This could not be loaded. Please try again.'],
  [false, 'You are offline. Connect to the internet and try again.'],
])("a textbook's code is not called foreign while its pattern can't be read (online: %s)", async (isOnline, text) => {
  // Here no pattern arrives at all, so the scan can't tell whether WA7E03 is a textbook's code. It
  // ends in a toast about loading or the network, without the alert.
  server.fail('/api/data/v1/form/read');
  useCamera().show('WA7E03');
  const app = await openBoardScreen();
  app.setOnline(isOnline);
  await button('Tap to scan').click();
  await app.expectToast(text);
  await seeNo(control('dialog'));
});

test.each([
  ['is told nothing when it is foreign', 'https://other.example', false],
  ["is told of the device when it is the platform's", location.origin, true],
])("a certificate's page %s, and waits for a tap when the browser wants one", async (_, site, isTold) => {
  // A null from window.open is what a browser gives when it blocks the new window. The first
  // attempt therefore fails, the button is offered, and its tap makes the second call, which is
  // the one examined at index 1.
  const opened = vi.spyOn(window, 'open').mockReturnValue(null);
  onTestFinished(() => opened.mockRestore());
  await scan(`${site}/certs/42?lang=hi`);
  await see(new URL(site).host);
  await button('Open the page').click();
  await expect.poll(() => opened.mock.calls.length).toBe(2);
  const { origin, searchParams } = new URL(opened.mock.calls[1][0]!);
  expect(origin).toBe(site);
  // The link's own lang parameter is kept for both sites; clientId and context are added for the
  // platform's origin and left out for the foreign one.
  expect([...searchParams.keys()]).toEqual(isTold ? ['lang', 'clientId', 'context'] : ['lang']);
});

test('the camera is asked for again after "not now" and after "allow this time"', async () => {
  const camera = useCamera('prompt');
  const app = await openBoardScreen();
  await button('Tap to scan').click();
  await button('Not now').click();
  await app.expectToast(REASON);
  expect(camera.lights()).toEqual([]);

  for (const time of [1, 2]) {
    // Setting the state back to "prompt" imitates a permission that was given for one time, so the
    // second round has to ask again.
    camera.permission = 'prompt';
    await button('Tap to scan').click();
    await button('Allow').click();
    // Each round adds two entries to the list of lights: 2 after the first and 4 after the second.
    await expect.poll(() => camera.lights().length).toBe(2 * time);
    await see(scannerView);
    app.pressBack();
    await seeNo(scannerView);
  }
  // One back press gives two events in different environments: the press counts for the page that
  // asked, the cancelled scan for the scanner's default, home.
  await app.expectTelemetry(
    { subtype: 'permission-popover-not-now-clicked' },
    { subtype: 'permission-popover-allow-clicked' },
    { subtype: 'device-back-clicked', pageId: SCANNER, env: 'onboarding' },
    { subtype: 'qr-code-scan-cancelled', env: 'home' },
  );
  await app.expectRoute(RouterLinks.PROFILE_SETTINGS);
});

test('a camera that was refused for good is not asked for again', async () => {
  useCamera('denied');
  // Stored before the screen opens, this tells the app that it has already asked.
  // openBoardScreen() takes no preferences, so the screen is opened directly.
  const preferences = { app_permission_asked: '{"isCameraAsked":true}' };
  const app = await openScreen(RouterLinks.PROFILE_SETTINGS, { user: 'newcomer', preferences });
  await button('Tap to scan').click();
  await app.expectToast(REASON);
  await seeNo(button('Allow'));
});

test('a device without a camera says so', async () => {
  useCamera('prompt').isThere = false;
  const app = await openBoardScreen();
  await button('Tap to scan').click();
  await app.expectToast("This device has no camera, so it can't scan codes.");
});

test('a phone that keeps its camera from the browser is not taken for a fault of the app', async () => {
  useCamera();
  // The refusal comes from the call that opens the camera. It has to reach the user as a refused
  // permission, not as the general text for things that went wrong.
  vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockRejectedValue(
    new DOMException('Permission denied by system', 'NotAllowedError'),
  );
  const app = await openBoardScreen();
  await button('Tap to scan').click();
  await app.expectToast("The app isn't allowed to use the camera.");
  await seeNo(scannerView);
});

test('the camera goes off when the app goes to the background', async () => {
  const camera = useCamera();
  await openBoardScreen();
  await button('Tap to scan').click();
  // Waits until the camera is on, since a change of visibility before that would find no running
  // scan to stop.
  await expect.poll(camera.lights).toEqual([true]);
  const hidden = vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('hidden');
  document.dispatchEvent(new Event('visibilitychange'));
  // Listeners run during dispatchEvent, so the faked state is needed only until that call returns.
  hidden.mockRestore();
  await expect.poll(camera.lights).toEqual([false]);
  await seeNo(scannerView);
});

test("from the permissions' page, the alerts fill the screen and offer another scan", async () => {
  const camera = useCamera();
  camera.show('Two litres of milk');
  const app = await openBoardScreen();
  // Called directly because the source has to be the permissions' page, which gets alerts of its
  // own. The promise resolves with the text, before the alert is necessarily up.
  await app.inject(QuorvelQRScanner).startScanner(PageId.PERMISSION, true);
  await see("It isn't a code of this app");
  // Changed while the first alert is open, so that the scan started by its button reads the new
  // text.
  camera.show('UNUSED');
  await button('Scan another code').click();

  await see('The content for this code is being added');
  await app.expectAccessible();
  // Listens before the tap so as not to miss the event. This alert asks for a new scan by event,
  // naming the page, where the alert for unknown codes calls startScanner() itself.
  const asked = app.listen('event:showScanner');
  await button('Scan another code').click();
  await expect.poll(() => asked).toEqual([{ pageName: 'permission' }]);
  await seeNo('The content for this code is being added');
});
