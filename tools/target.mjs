// The browser for which scripts are built: the oldest web view in which the app runs.
import { readFileSync } from 'node:fs';

export const TARGET = JSON.parse(readFileSync('package.json', 'utf8')).browserslist.replace(' ', '');
