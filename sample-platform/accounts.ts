import { randomUUID } from 'node:crypto';
import { accounts as sources, INVITATION, type AccountSource } from './data/accounts';
import { organisations } from './data/organisations';
import { districts, states } from './data/places';
import { DETAILS } from './data/staff';
import type { Json } from './http';

export const TERMS_VERSION = 'v3';

export interface Account {
  id: string;
  userName: string;
  /** The user name of the sample account that this one is, or is a copy of. */
  sample: string;
  isBlocked: boolean;
  isInProgramme: boolean;
  /** The record that clients read. */
  profile: Json;
  feed: Json[];
}

/** The accounts of the platform, with what their owners have changed since the server's start. */
export class Accounts {
  private readonly byId = new Map<string, Account>();

  constructor() {
    for (const source of sources) this.add(source);
  }

  get(id: string): Account | undefined {
    return this.byId.get(id);
  }

  /** The account with this user name, e-mail address or telephone number. */
  find(key: string): Account | undefined {
    const wanted = key.trim().toLowerCase();
    if (!wanted) return undefined;
    return [...this.byId.values()].find(({ userName, profile }) =>
      [userName, profile['email'], profile['phone']].includes(wanted),
    );
  }

  /** The accounts that stand in the README, without those that tests have added. */
  samples(): Account[] {
    return sources.map(({ id }) => this.byId.get(id)!);
  }

  /** Adds a copy of a sample account under a name of its own, as it was when the server started. */
  copy(userName: string): Account | undefined {
    const source = sources.find((each) => each.userName === userName);
    if (!source) return undefined;
    const mark = randomUUID().slice(0, 8);
    return this.add(
      {
        ...source,
        id: `${source.id}-${mark}`,
        userName: `${userName}.${mark}`,
        email: `${userName}.${mark}@example.org`,
        phone: String(6000000000 + Math.floor(Math.random() * 1e9)),
      },
      userName,
    );
  }

  private add(source: AccountSource, sample = source.userName): Account {
    const account: Account = {
      id: source.id,
      userName: source.userName,
      sample,
      isBlocked: source.isBlocked,
      isInProgramme: source.isInProgramme,
      profile: { ...profileOf(source), ...DETAILS[sample] },
      feed:
        source.isNew && source.tenant === 'sample-channel'
          ? [{ id: `feed-${source.id}`, userId: source.id, priority: 1, status: 'unread', ...INVITATION }]
          : [],
    };
    this.byId.set(account.id, account);
    return account;
  }
}

function profileOf({
  id,
  userName,
  firstName,
  lastName,
  role,
  tenant,
  email,
  phone,
  places,
  framework,
  isNew,
}: AccountSource): Json {
  const organisation = organisations.find((each) => each['id'] === tenant)!;
  return {
    id,
    userId: id,
    identifier: id,
    userName,
    firstName,
    lastName,
    email,
    phone,
    emailVerified: true,
    phoneVerified: true,
    recoveryEmail: '',
    recoveryPhone: '',
    roles: ['PUBLIC'],
    userType: role,
    rootOrgId: tenant,
    rootOrgName: organisation['orgName'],
    channel: organisation['channel'],
    rootOrg: organisation,
    organisations: [{ organisationId: tenant, userId: id, orgName: organisation['orgName'], roles: ['PUBLIC'] }],
    framework: framework ?? {},
    userLocations: placesOf(places, 'id'),
    badgeAssertions: [],
    topics: [],
    promptTnC: isNew,
    tncLatestVersion: TERMS_VERSION,
    tncAcceptedVersion: isNew ? undefined : TERMS_VERSION,
    status: 1,
  };
}

/** The id of the sample account that an account is a copy of: the copy has made what that one has made. */
export const originalOf = (userId: string): string => userId.replace(/-[0-9a-f]{8}$/, '');

/** The places with the given ids or codes, in that order. */
export function placesOf(keys: string[], member: 'id' | 'code'): Json[] {
  const places = [...states, ...districts];
  return keys.flatMap((key) => places.find((place) => place[member] === key) ?? []);
}
