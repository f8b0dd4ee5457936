// `npm run platform-data`: fetches from the platform what the app has to know at a first start without a connection, and
// puts it beside the built app. BASE_URL and CHANNEL_ID in the app's build-config.json say whose data that is.
import { existsSync, readFileSync } from 'node:fs';
import { copyFile, mkdir, readdir, rename, rm, writeFile } from 'node:fs/promises';
import { dirname, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { openPlatform } from './platform-api.mjs';

const DATA = 'assets/data';
/** The app looks here before it asks for a document that it may have. */
const LIST = 'files.json';
const NEEDED = ['BASE_URL', 'CHANNEL_ID', 'MOBILE_APP_KEY', 'MOBILE_APP_SECRET', 'MOBILE_APP_CONSUMER', 'PRODUCER_ID'];

/** What the app asks of each framework: it keeps one copy, and courses may follow that of a board. */
const CATEGORIES = 'board,medium,gradeLevel,subject,topic,purpose';
/** Each user chooses among these, whatever the board. */
const NEEDED_CHOICES = ['medium', 'gradeLevel'];

const FORMS = {
  pageassemble_course_filter: { type: 'pageassemble', subType: 'course', action: 'filter_v2' },
  pageassemble_library_filter: { type: 'pageAssemble', subType: 'library', action: 'filter' },
};

const isText = (value) => typeof value === 'string' && value !== '';
const isFilled = (value) => Array.isArray(value) && value.length > 0;
const hasTerms = (framework) => !!framework?.categories?.some(({ terms }) => isFilled(terms));
const offers = ({ categories }, wanted) => categories.some(({ code, terms }) => code === wanted && isFilled(terms));
const hasBoards = (channel) => isFilled(channel?.frameworks) || isText(channel?.defaultFramework);

/** The documents for the app, and what was wrong with those that it doesn't get. */
class Harvest {
  /** By their path. */
  files = {};
  /** What the app can do without. */
  notes = [];
  /** What it can't. */
  faults = [];

  /** Keeps an answer in which `find` comes upon something good, and hands that on. */
  take(path, answer, { what, find, isGood = Array.isArray, lacking = this.notes }) {
    const found = answer && find(answer.result ?? answer);
    if (!isGood(found)) return void lacking.push(`${what} ${answer ? 'is empty' : "doesn't exist"}`);
    // The platform chooses the ids, and they become names of files.
    if (!/^\w+\/[\w.-]+$/.test(path)) return void lacking.push(`${what} has an id that can't be the name of a file`);
    this.files[`${path}.json`] = answer;
    return found;
  }
}

/**
 * Reads all parts from the platform. Throws when what is missing would keep the app from offering a board.
 * @param {Record<string, string>} values the app's build values
 */
export async function readPlatform(values) {
  const platform = await openPlatform(values);
  const harvest = new Harvest();
  const setting = async (id) => platform.get(`/api/data/v1/system/settings/get/${id}`);
  const valueOf = (answer) => answer?.result.response?.value;

  const defaultChannel = harvest.take('system/system-setting-custodianOrgId', await setting('custodianOrgId'), {
    what: 'The system setting custodianOrgId, for which CHANNEL_ID stands in,',
    find: ({ response }) => response?.value,
    isGood: isText,
  });
  if (defaultChannel && defaultChannel !== values.CHANNEL_ID)
    harvest.notes.push(
      `Guests choose among the boards of ${defaultChannel}, which the system setting custodianOrgId names`,
    );

  const schools = new Set();
  for (const id of new Set([defaultChannel ?? values.CHANNEL_ID, values.CHANNEL_ID])) {
    const channel = harvest.take(
      `channel/channel-${id}`,
      await platform.get(`/api/channel/v1/read/${encodeURIComponent(id)}`),
      { what: `The channel ${id}`, find: ({ channel }) => channel, isGood: hasBoards, lacking: harvest.faults },
    );
    const named = [...(channel?.frameworks ?? []).map(({ identifier }) => identifier), channel?.defaultFramework];
    for (const each of named.filter(isText)) schools.add(each);
  }
  const courses = valueOf(await setting('courseFrameworkId'));
  for (const id of new Set([...schools, courses].filter(Boolean))) {
    const address = `/api/framework/v1/read/${encodeURIComponent(id)}?categories=${CATEGORIES}`;
    const framework = harvest.take(`framework/framework-${id}`, await platform.get(address), {
      what: `The framework ${id}`,
      find: ({ framework }) => framework,
      isGood: hasTerms,
      lacking: harvest.faults,
    });
    const empty = framework && schools.has(id) ? NEEDED_CHOICES.filter((code) => !offers(framework, code)) : [];
    if (empty.length)
      harvest.notes.push(`The framework ${id} has no terms in ${empty.join(', ')}, and a user can't go on with it`);
  }

  const places = (filters) => platform.post('/api/data/v1/location/search', { filters });
  const find = ({ response = [] }) => response;
  const states = await places({ type: 'state' });
  const known = harvest.take('location/state', states, { what: 'The list of states', find, isGood: isFilled });
  for (const { id, name } of known ?? []) {
    const districts = await places({ type: 'district', parentId: id });
    harvest.take(`location/district-${id}`, districts, { what: `The list of the districts of ${name}`, find });
  }

  for (const [name, request] of Object.entries(FORMS)) {
    harvest.take(`form/${name}`, await platform.post('/api/data/v1/form/read', request), {
      what: `The form ${Object.values(request).join('/')}`,
      find: (result) => (result.form ?? result).data?.fields,
    });
  }

  const help = valueOf(await setting('faqURL'));
  // It may lie anywhere, and some stores refuse what they don't have.
  const unread = ({ message }) => void harvest.notes.push(message);
  harvest.take('faq/faq-en', help && (await platform.file(`${help}/faq-en.json`).catch(unread)), {
    what: 'The English help, faq-en.json at the address in the system setting faqURL,',
    find: ({ faqs }) => faqs,
    isGood: isFilled,
  });

  if (harvest.faults.length) throw new Error(harvest.faults.join('.\n'));
  return harvest;
}

/** Puts the documents in the place of those of before, all at once. What else lies in the folder stays. */
export async function replaceData(app, files) {
  const folder = `${app}/${DATA}`;
  const [next, last] = [`${folder}.next`, `${folder}.last`];
  // A run was cut off just before its data took their place.
  if (!existsSync(folder) && existsSync(last)) await rename(last, folder);
  for (const left of [next, last]) await rm(left, { recursive: true, force: true });
  await mkdir(next, { recursive: true });
  const entries = existsSync(folder) ? await readdir(folder, { withFileTypes: true }) : [];
  const own = entries.filter((entry) => entry.isFile() && entry.name !== LIST).map(({ name }) => name);
  for (const name of own) await copyFile(`${folder}/${name}`, `${next}/${name}`);
  for (const [path, document] of Object.entries({ ...files, [LIST]: Object.keys(files).sort() })) {
    await mkdir(dirname(`${next}/${path}`), { recursive: true });
    await writeFile(`${next}/${path}`, JSON.stringify(document));
  }
  if (entries.length) await rename(folder, last);
  await rename(next, folder);
  await rm(last, { recursive: true, force: true });
}

/** Fetches the data for the app in this folder, and tells on the way what the platform lacks. */
export async function fetchData(app) {
  const settings = `${app}/build-config.json`;
  if (!existsSync(settings)) throw new Error(`There is no ${settings}. Build the app first: npm run build`);
  const values = JSON.parse(readFileSync(settings, 'utf8'));
  const missing = NEEDED.filter((name) => !values[name]);
  if (missing.length) throw new Error(`These values are missing in ${settings}: ${missing.join(', ')}`);
  console.log(`Reading the channel ${values.CHANNEL_ID} of ${values.BASE_URL} …`);
  const { files, notes } = await readPlatform(values);
  await replaceData(app, files);
  for (const note of notes) console.log(`Note: ${note}.`);
  console.log(`${Object.keys(files).length} files lie in ${app}/${DATA}.`);
}

if (import.meta.url === pathToFileURL(resolve(process.argv[1] ?? '')).href) {
  fetchData(process.argv[2] ?? 'dist/app').catch((error) => {
    console.error(`${error.message}.\nNothing was changed.`);
    process.exitCode = 1;
  });
}
