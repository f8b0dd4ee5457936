/*
 * Answers the app's read requests for settings, forms, channels, frameworks, organisations and
 * places from the data modules. The handlers change nothing: they look a record up or filter a
 * list, and shape the answer. A lookup by key or id that finds nothing is refused with 404,
 * whereas a search that finds nothing gives an empty list and count 0.
 */
import { districts, states } from '../data/places';
import { channels, organisations } from '../data/organisations';
import { frameworks } from '../data/frameworks';
import { forms } from '../data/forms';
import { settings } from '../data/settings';
import { Refusal, type Json, type Route } from '../http';

/** What the platform's administrators set up: settings, channels, frameworks, organisations and places. */
export const settingsRoutes: Route[] = [
  [
    'GET /api/data/v1/system/settings/get/:id',
    'api',
    ({ params: { id }, origin }) => {
      const setting = settings(origin)[id];
      if (!setting) throw new Refusal(404, 'RESOURCE_NOT_FOUND', `There is no setting "${id}".`);
      // The value leaves as text in either case: an object { a: 1 } becomes the string {"a":1},
      // which the caller has to parse.
      const value = typeof setting.value === 'string' ? setting.value : JSON.stringify(setting.value);
      // The order matters: the setting may override id and field, but the text form of value must
      // come last to replace the raw one.
      return { response: { id, field: id, ...setting, value } };
    },
  ],
  [
    'POST /api/data/v1/form/read',
    'api',
    ({ request: { type, subType, action, rootOrgId }, origin }) => {
      // All three parts make up the key, so a request that leaves one out looks for a form with
      // "undefined" in its name and normally gets the 404.
      const fields = forms(origin)[`${type}/${subType}/${action}`];
      if (!fields) throw new Refusal(404, 'RESOURCE_NOT_FOUND', `There is no form "${type}/${subType}/${action}".`);
      return {
        form: {
          type,
          subtype: subType,
          action,
          rootOrgId: rootOrgId ?? '*',
          data: { templateName: 'default', action, fields },
        },
      };
    },
  ],
  ['GET /api/channel/v1/read/:id', 'api', ({ params: { id } }) => ({ channel: byIdentifier(channels, id, 'channel') })],
  [
    'GET /api/framework/v1/read/:id',
    'api',
    ({ params: { id }, url }) => {
      const framework = byIdentifier(frameworks, id, 'framework');
      // Empty parts are dropped, so "a,,b" asks for a and b, and an empty parameter counts as none
      // and gives the whole framework.
      const wanted = url.searchParams.get('categories')?.split(',').filter(Boolean);
      if (!wanted?.length) return { framework };
      const categories = (framework['categories'] as Json[]).filter((category) => wanted.includes(category['code']));
      // A copy carries the shorter list. Writing it into the framework itself would cut the shared
      // record for later requests.
      return { framework: { ...framework, categories } };
    },
  ],
  [
    'POST /api/org/v1/search',
    'api',
    ({ request }) => {
      const filters = Object.entries((request['filters'] ?? {}) as Json);
      // An organisation must meet every filter, and a filter may be one value or a list of which
      // one must match. An empty list matches nobody; no filters at all match everybody.
      const found = organisations.filter((organisation) =>
        filters.every(([name, value]) => [value].flat().includes(organisation[name])),
      );
      return { response: { count: found.length, content: found } };
    },
  ],
  [
    'POST /api/data/v1/location/search',
    'api',
    ({ request }) => {
      const { type, parentId } = (request['filters'] ?? {}) as Json;
      // A filter that is missing or empty lets each place pass. States come before districts in
      // the result.
      const found = [...states, ...districts].filter(
        (place) => (!type || place['type'] === type) && (!parentId || place['parentId'] === parentId),
      );
      return { response: found, count: found.length };
    },
  ],
];

function byIdentifier(list: Json[], id: string, what: string): Json {
  const found = list.find((each) => each['identifier'] === id);
  if (!found) throw new Refusal(404, 'RESOURCE_NOT_FOUND', `There is no ${what} "${id}".`);
  return found;
}
