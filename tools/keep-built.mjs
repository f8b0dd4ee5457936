import { readdirSync, watch } from 'node:fs';

/** Builds now, and again after each change in the folder. */
export function keepBuilt(folder, build) {
  let watchers = [];
  let building = Promise.resolve();
  let timer;
  const onChange = () => {
    clearTimeout(timer);
    timer = setTimeout(buildOnce, 100);
  };
  // Each by itself: Node's recursive watch loses a file when an editor has put a new one in its place. And each time anew: a
  // folder that was deleted and has come back is another one.
  const watchFolders = () => {
    const entries = readdirSync(folder, { recursive: true, withFileTypes: true });
    const folders = entries
      .filter((entry) => entry.isDirectory())
      .map(({ parentPath, name }) => `${parentPath}/${name}`);
    for (const watcher of watchers) watcher.close();
    watchers = [folder, ...folders].map((path) => watch(path, onChange));
  };
  const buildOnce = () =>
    (building = building
      .then(watchFolders)
      .then(build)
      .catch(({ message }) => console.error(message)));
  return buildOnce();
}
