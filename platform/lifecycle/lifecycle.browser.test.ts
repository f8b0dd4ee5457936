/*
 * Starts the app in iframes, which compete for one lock and share one session storage, so that one
 * page can hold out against another or leave it a mark. Titles and texts of the iframes tell how
 * far each start has come. The last test needs no iframe: it sends visibility events to its own
 * document.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { onPause, onResume } from '.';

// A removed iframe gives up its lock; one left over would keep the next test's page waiting.
afterEach(() => document.querySelectorAll('iframe').forEach((page) => page.remove()));

/** A page with the app. Its title says when the device is ready, and its text why it isn't. */
function openPage(script = ''): HTMLIFrameElement {
  const page = document.createElement('iframe');
  // The base decides where exitApp goes in the end, as it loads document.baseURI. Without it, an
  // iframe of this kind would take over the address of the test page.
  page.srcdoc = `<base href="about:blank"><script type="module">
    import { deviceReady, exitApp } from '${new URL('./index.ts', import.meta.url)}';
    await deviceReady((why) => {
      document.body.textContent = why;
      return () => (document.body.textContent = '');
    });
    document.title = 'ready';
    ${script}
  </script>`;
  document.body.append(page);
  return page;
}
const titleOf = (page: HTMLIFrameElement) => page.contentDocument!.title;
const noticeOf = (page: HTMLIFrameElement) => page.contentDocument!.body?.textContent;

test('one page at a time has the app; the next one says so, and takes over when the first is closed', async () => {
  const first = openPage();
  await vi.waitFor(() => expect(titleOf(first)).toBe('ready'), 5000);
  const second = openPage();
  // The notice comes at the fifth attempt, after four pauses of 100 ms.
  await vi.waitFor(() => expect(noticeOf(second)).toBe('open elsewhere'), 5000);
  expect(titleOf(second)).toBe('');
  first.remove();
  await vi.waitFor(() => expect(titleOf(second)).toBe('ready'), 5000);
  expect(noticeOf(second)).toBe('');
});

test('a closed app lets go of its data and says that it was closed, until it is opened again', async () => {
  const first = openPage('exitApp()');
  await vi.waitFor(() => expect(titleOf(first)).toBe('ready'), 5000);
  await vi.waitFor(() => expect(first.contentWindow!.location.href).toBe('about:blank'), 5000);
  // This page finds the mark that the first one left in the session storage, and removes it at
  // once; so the reload below starts as usual.
  const closed = openPage();
  await vi.waitFor(() => expect(noticeOf(closed)).toBe('closed'), 5000);
  closed.contentWindow!.location.reload();
  await vi.waitFor(() => expect(titleOf(closed)).toBe('ready'), 5000);
});

test('pause and resume follow what the user sees', () => {
  const heard: string[] = [];
  const stop = [onPause(() => heard.push('pause')), onResume(() => heard.push('resume'))];
  const state = vi.spyOn(document, 'visibilityState', 'get');
  const show = (value: DocumentVisibilityState) => {
    state.mockReturnValue(value);
    document.dispatchEvent(new Event('visibilitychange'));
  };
  show('hidden');
  show('visible');
  stop.forEach((end) => end());
  // Nobody listens any more, so this adds no second "pause".
  show('hidden');
  state.mockRestore();
  expect(heard).toEqual(['pause', 'resume']);
});
