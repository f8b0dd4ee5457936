// The browser doesn't ask the service worker for a file that a script waits for, and nobody else has the lesson's files.
import { known, repetition, stop } from './again';

const { open } = XMLHttpRequest.prototype;

XMLHttpRequest.prototype.open = openRequest;

function openRequest(
  this: XMLHttpRequest,
  method: string,
  address: string | URL,
  isAsync = true,
  ...login: string[]
): void {
  const isFile = !isAsync && /^get$/i.test(method);
  open.call(this, method, (isFile && copyOf(address)) || address, isAsync, ...login);
}

/** The address of what is known already. */
function copyOf(address: string | URL): string | undefined {
  const { origin, pathname, protocol } = new URL(address, document.baseURI);
  if (origin !== location.origin || protocol === 'blob:') return undefined;
  const file = pathname in known.files ? known.files[pathname] : fetchFirst(pathname);
  return file ? URL.createObjectURL(new Blob([file.text], { type: file.type })) : undefined;
}

/** Stops the script until the file is there. What can't run again asks in vain. */
function fetchFirst(path: string): undefined {
  const repeat = repetition(window);
  if (!repeat) return;
  fetch(path)
    .then(async (response) => {
      const type = response.headers.get('content-type') ?? '';
      known.files[path] = response.ok ? { type, text: await response.text() } : null;
      repeat();
    })
    .catch(console.error);
  stop(`"${path}" is fetched.`);
}
