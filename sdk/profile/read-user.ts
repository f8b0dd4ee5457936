import type { ServerProfile } from './types';

/** Brings a user's record, as the platform has written it, into the form that all readers rely on. */
export function readUser(written: ServerProfile): ServerProfile {
  const user = withoutNulls(written);
  const { id, rootOrg } = user;
  // An organisation that is a tenant of its own has one id under several names.
  const rootOrgId = rootOrg?.rootOrgId ?? user.rootOrgId ?? rootOrg?.hashTagId;
  return {
    ...user,
    userId: user.userId ?? id,
    framework: readFramework(user.framework),
    rootOrgId,
    rootOrgName: user.rootOrgName ?? rootOrg?.orgName,
    rootOrg: rootOrg && { ...rootOrg, rootOrgId },
  };
}

/** Who has chosen nothing yet can choose. Some platforms write a single board or class without a list around it. */
const readFramework = (framework: ServerProfile['framework'] = {}): ServerProfile['framework'] =>
  Object.fromEntries(Object.entries(framework).map(([name, chosen]) => [name, [chosen].flat()]));

/** The platform sends `null` for what a user has left empty, which no reader expects. */
function withoutNulls<T>(record: T): T {
  return JSON.parse(JSON.stringify(record), (_, value) => value ?? undefined);
}
