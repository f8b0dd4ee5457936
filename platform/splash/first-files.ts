// The script in the page's head: it asks at once for all that the first screen needs, side by side.
import { forgetFailure, hasFailed } from './start';

/** Put in by the build: their addresses. */
declare const __FIRST_FILES__: string[];

/** Workers can use what has come through the browser's cache, too. */
const fetchAll = (addresses: string[], cache?: RequestCache): Promise<unknown> =>
  Promise.all(
    addresses.map((address) =>
      fetch(address, { cache })
        .then((file) => file.blob())
        .catch(() => undefined),
    ),
  );

async function fetchAfresh(): Promise<void> {
  const styles = [...document.querySelectorAll<HTMLLinkElement>('link[rel=stylesheet]')].map(({ href }) => href);
  await fetchAll([...__FIRST_FILES__, ...styles], 'reload');
  forgetFailure();
  location.reload();
}

if (hasFailed()) void fetchAfresh();
// What is kept on the device needs no haste: asked for at once, it would hold up the first frame.
else if (!navigator.serviceWorker?.controller) void fetchAll(__FIRST_FILES__);
