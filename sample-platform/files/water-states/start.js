// Loads the libraries that the package names, and gives its content to the main one.
const read = async (path) => (await fetch(path)).json();
/**
 * Settles with the element's own load or error event, so a file that fails stops the start.
 */
const load = (tag, fields) =>
  new Promise((onload, onerror) =>
    document.head.append(Object.assign(document.createElement(tag), fields, { onload, onerror })),
  );

const { title, mainLibrary, preloadedDependencies } = await read('h5p.json');
for (const { machineName, majorVersion, minorVersion } of preloadedDependencies) {
  const folder = `${machineName}-${majorVersion}.${minorVersion}`;
  const { preloadedCss, preloadedJs } = await read(`${folder}/library.json`);
  for (const { path } of preloadedCss) await load('link', { rel: 'stylesheet', href: `${folder}/${path}` });
  // One at a time, so that a script can build on those listed before it.
  for (const { path } of preloadedJs) await load('script', { src: `${folder}/${path}` });
}
/**
 * "Quorvel.Sorting" leads from `window` to `Quorvel` and on to its `Sorting`, which exists only
 * once the scripts have run.
 */
const Activity = mainLibrary.split('.').reduce((scope, name) => scope[name], window);
new Activity({ title, ...(await read('content/content.json')) }).attach(document.body);
