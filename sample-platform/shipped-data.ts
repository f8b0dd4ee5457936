/*
 * Builds a map from file path to JSON content out of the sample data modules, with one entry for
 * each framework and state beside a few fixed ones.
 */
import { faq } from './data/faq';
import { frameworks } from './data/frameworks';
import { channels, CUSTODIAN } from './data/organisations';
import { districts, states } from './data/places';
import type { Json } from './http';

const NO_FIELDS = { result: { form: { data: { fields: [] } } } };

/** The data files that the app ships, by their path: what a first start without a connection has to know. */
export function shippedFiles(): Record<string, Json> {
  const files: Record<string, Json> = {
    [`channel/channel-${CUSTODIAN}.json`]: {
      result: { channel: channels.find((channel) => channel['identifier'] === CUSTODIAN) },
    },
    'faq/faq-en.json': faq['en'],
    'form/pageassemble_course_filter.json': NO_FIELDS,
    'form/pageassemble_library_filter.json': NO_FIELDS,
    'location/state.json': { result: { response: states } },
  };
  for (const framework of frameworks)
    files[`framework/framework-${framework['identifier']}.json`] = { result: { framework } };
  // A state without districts still gets its file, with an empty list, so a reader finds "no
  // districts" rather than a missing file.
  for (const { id } of states) {
    files[`location/district-${id}.json`] = {
      result: { response: districts.filter((district) => district['parentId'] === id) },
    };
  }
  return files;
}
