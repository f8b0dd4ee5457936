import type { Json } from '../http';
import { frameworks, STATE_FRAMEWORK } from './frameworks';
import { rows } from './names';

/** The tenant of everybody who belongs to no other one. */
export const CUSTODIAN = 'sample-channel';
export const STATE_TENANT = 'vasantpur-channel';

/** Each root organisation is a channel of its own. An empty framework list means all frameworks of schools. */
const TENANTS = rows(`
  sample-channel      | Shared Classroom                          | shared     |
  vasantpur-channel   | Department of Education, Vasantpur        | vasantpur  | vasantpur-board
  suryagarh-channel   | Department of School Education, Suryagarh | suryagarh  | suryagarh-board
  0123456789012345678 | Better Schools Programme                  | better     | vasantpur-board, suryagarh-board
`).map(([id, name, slug, ids]) => ({ id, name, slug, frameworks: ids.split(',').map((each) => each.trim()).filter(Boolean) }));

const summaries = frameworks
  .filter((framework) => (framework['categories'] as Json[])[0]['code'] === 'board')
  .map(({ identifier, code, name, translations, objectType, status }) => ({ identifier, code, name, translations, objectType, status }));

export const channels: Json[] = TENANTS.map(({ id, name, slug, frameworks: own }) => ({
  identifier: id,
  code: id,
  name,
  description: name,
  slug,
  status: 'Live',
  defaultFramework: own[0] ?? STATE_FRAMEWORK,
  frameworks: summaries.filter(({ identifier }) => !own.length || own.includes(identifier)),
}));

export const organisations: Json[] = TENANTS.map(({ id, name, slug }) => ({
  id,
  identifier: id,
  rootOrgId: id,
  hashTagId: id,
  channel: slug,
  slug,
  orgName: name,
  isRootOrg: true,
  status: 1,
}));

/** The channel that publishes what follows a framework: that of its state, or everybody's. */
export const channelOf = (framework: string): string => TENANTS.find((tenant) => tenant.frameworks[0] === framework)?.id ?? CUSTODIAN;
