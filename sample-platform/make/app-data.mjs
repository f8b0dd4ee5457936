// Puts this platform's data beside its app, as an operator does with the data of another one.
import { readFileSync } from 'node:fs';
import { startServer } from '../../tools/server.mjs';
import { readPlatform, replaceData } from '../../tools/platform-data.mjs';

const APP = 'sample-platform/app';
const values = JSON.parse(readFileSync(`${APP}/build-config.json`, 'utf8'));
const server = await startServer({ port: 0 });
const { files } = await readPlatform({ ...values, BASE_URL: server.url });
await server.close();
await replaceData(APP, files);
