// `npm start`: installs what is missing, builds when something changed, serves the app and the sample platform.
import { ensurePackages } from './setup.mjs';

ensurePackages();
const { ensureBuilt } = await import('./server.mjs');
ensureBuilt();
await import('./serve.mjs');
