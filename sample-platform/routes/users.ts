/*
 * Handles what the app does with user accounts: reading and updating profiles, accepting terms,
 * joining a state, merging accounts and checking one-time passwords. Most handlers find the
 * account through the id of the signed-in caller and change its record in place, so a change shows
 * in the next read. Checks come before the first write, so a refused request leaves the account as
 * it was. The passwords sent are counted in a map inside userRoutes, which lasts as long as the
 * process.
 */
import { placesOf, type Account, type Accounts } from '../accounts';
import { FAILING_TEACHER_IDS, TEACHER_IDS } from '../data/accounts';
import { organisations } from '../data/organisations';
import { USER_PICTURES } from '../data/staff';
import type { Credentials } from '../access';
import { envelope, FileReply, Refusal, Reply, type Call, type Json, type Route } from '../http';

/**
 * One object shared by several answers, so it must not be changed; a handler that adds fields
 * spreads it into a new one.
 */
const SUCCESS = { response: 'SUCCESS' };
/** The one-time password of every message: the sample platform sends none. */
export const OTP = '123456';
/** The number for which the check of the password succeeds without saying yes. */
const UNCONFIRMED_PHONE = '9800000200';
const OTP_TRIES = 3;
/**
 * The sixth request for one key is refused. A successful check deletes the entry, after which the
 * count starts again.
 */
const OTPS_IN_A_ROW = 5;

/** What a user may change by himself; everything else of an update is left out. */
const OWN_FIELDS = [
  'firstName',
  'lastName',
  'framework',
  'email',
  'emailVerified',
  'phone',
  'phoneVerified',
  'recoveryEmail',
  'recoveryPhone',
];

export function userRoutes(accounts: Accounts, credentials: Credentials): Route[] {
  // Keyed by the e-mail address or number that the request gives as key.
  const otps = new Map<string, { sent: number; tries: number }>();
  const own = (call: Call): Account => {
    const account = accounts.get(call.userId);
    if (!account) throw new Refusal(404, 'USER_NOT_FOUND', 'There is no such user.');
    return account;
  };

  return [
    [
      'GET /api/user/v2/read/:id',
      'user',
      (call) => {
        const account = accounts.get(call.params['id']);
        if (!account) throw new Refusal(404, 'USER_NOT_FOUND', 'There is no such user.');
        // Others get the reduced record. Only the owner gets the full one, with picture addresses
        // and the link to the terms.
        if (account.id !== call.userId) return { response: publicPart(account.profile) };
        return {
          response: {
            ...withPictures(account.profile, call.origin),
            tncLatestVersionUrl: `${call.origin}/term-of-use.html`,
          },
        };
      },
    ],
    [
      'PATCH /api/user/v1/update',
      'user',
      (call) => {
        const { profile } = own(call);
        const { request } = call;
        if (request['userId'] && request['userId'] !== call.userId)
          throw new Refusal(400, 'UNAUTHORIZED_USER', 'This is another user.');
        // Both pairs are compared before anything is written. A recovery address that is missing
        // or empty passes, so it can be cleared.
        for (const [recovery, own] of [
          ['recoveryEmail', 'email'],
          ['recoveryPhone', 'phone'],
        ]) {
          if (request[recovery] && request[recovery] === profile[own]) {
            throw new Refusal(
              400,
              'RECOVERY_PARAM_MATCH_EXCEPTION',
              'The recovery address must differ from the own one.',
            );
          }
        }
        // The test is for presence, not for a value: a field sent as null or empty overwrites the
        // old one, while a field left out stays.
        for (const field of OWN_FIELDS) if (field in request) profile[field] = request[field];
        // The request names places by code, but the profile holds the records that placesOf finds
        // for them.
        if (Array.isArray(request['locationCodes']))
          profile['userLocations'] = placesOf(request['locationCodes'], 'code');
        return { ...SUCCESS, errors: [] };
      },
    ],
    [
      'POST /api/user/v1/tnc/accept',
      'user',
      (call) => {
        const { profile } = own(call);
        profile['tncAcceptedVersion'] = call.request['version'];
        // The prompt goes away only if the accepted version is the latest: with "v2" as the
        // latest, accepting "v1" keeps it on.
        profile['promptTnC'] = profile['tncAcceptedVersion'] !== profile['tncLatestVersion'];
        return SUCCESS;
      },
    ],
    [
      'GET /api/user/v1/get/:type/:key',
      'user',
      ({ params }) => {
        const account = accounts.find(params['key']);
        if (!account) throw new Refusal(404, 'USER_NOT_FOUND', 'Nobody uses this address.');
        if (account.isBlocked) throw new Refusal(400, 'USER_ACCOUNT_BLOCKED', 'This account is blocked.');
        return { response: publicPart(account.profile) };
      },
    ],
    ['GET /api/user/v1/feed/:id', 'user', (call) => ({ response: { userFeed: own(call).feed } })],
    [
      'POST /api/user/v1/migrate',
      'user',
      (call) => {
        const account = own(call);
        const { action, feedId, userExtId, channel } = call.request;
        // The invitation must still be in the caller's own feed, so one that was answered can not
        // be used a second time.
        if (!account.feed.some((entry) => entry['id'] === feedId))
          throw new Refusal(404, 'RESOURCE_NOT_FOUND', 'There is no such invitation.');
        if (action === 'accept') {
          // The table gives the status of the refusal for each of these ids. hasOwn keeps names
          // that objects inherit, such as "toString", from matching.
          if (Object.hasOwn(FAILING_TEACHER_IDS, userExtId))
            throw new Refusal(FAILING_TEACHER_IDS[userExtId], 'MIGRATION_FAILED', 'The teacher id can not be checked.');
          if (!TEACHER_IDS.includes(String(userExtId).trim())) {
            // This answer has status 200 and tells of the failure in responseCode. It returns
            // before the feed is changed, so the invitation stays open for another try.
            return new Reply(200, {
              ...envelope('api.user.migrate', call.now, {}),
              responseCode: 'invalidUserExternalId',
            });
          }
          const organisation = organisations.find((each) => each['channel'] === channel);
          if (!organisation) throw new Refusal(400, 'INVALID_CHANNEL', 'There is no such state.');
          const { id, orgName } = organisation;
          // The profile repeats the organisation in several fields, and they have to change
          // together to agree. The list of organisations is replaced, not extended.
          Object.assign(account.profile, { rootOrg: organisation, rootOrgId: id, rootOrgName: orgName, channel });
          account.profile['organisations'] = [{ organisationId: id, userId: account.id, orgName, roles: ['PUBLIC'] }];
        }
        // Reached after a successful accept and for any other action too, so declining just
        // removes the invitation.
        account.feed = account.feed.filter((entry) => entry['id'] !== feedId);
        return SUCCESS;
      },
    ],
    [
      'PATCH /api/user/v1/account/merge',
      'user',
      (call) => {
        const from = credentials.userOf(call.header('x-source-user-token'), 'access', call.now);
        const to = credentials.userOf(call.header('x-authenticated-user-token'), 'access', call.now);
        const { fromAccountId, toAccountId } = call.request;
        // The ids in the request must agree with those of the two tokens, which shows that the
        // caller holds a session for both accounts.
        if (!from || !to || from !== fromAccountId || to !== toAccountId)
          throw new Refusal(400, 'INVALID_REQUEST', 'Both accounts must be signed in.');
        if (from === to) throw new Refusal(400, 'SAME_ACCOUNT', 'An account can not be merged into itself.');
        // The source account is blocked and nothing is copied to the other one. The assertion
        // relies on the token belonging to an account that exists.
        accounts.get(from)!.isBlocked = true;
        return { status: 'SUCCESS' };
      },
    ],
    [
      'POST /api/otp/v1/generate',
      'user',
      ({ request: { key } }) => {
        const sent = (otps.get(key)?.sent ?? 0) + 1;
        if (sent > OTPS_IN_A_ROW)
          throw new Refusal(429, 'ERROR_RATE_LIMIT_EXCEEDED', 'Too many passwords were asked for.');
        // A new password also resets the tries, while the number sent goes on counting.
        otps.set(key, { sent, tries: 0 });
        return SUCCESS;
      },
    ],
    [
      'POST /api/otp/v1/verify',
      'user',
      ({ request: { key, otp } }) => {
        if (key === UNCONFIRMED_PHONE) return { response: 'FAILED' };
        const state = otps.get(key);
        // The limit is tested together with the password, so after three wrong tries even the
        // right one fails until a new one is asked for.
        if (state && state.tries < OTP_TRIES && String(otp) === OTP) {
          otps.delete(key);
          return SUCCESS;
        }
        if (state) state.tries++;
        // Wrong tries report 2, 1 and then 0 left, and further ones stay at 0. A key for which no
        // password was asked reports 0 at once.
        const remainingAttempt = state ? Math.max(OTP_TRIES - state.tries, 0) : 0;
        throw new Refusal(400, 'OTP_VERIFICATION_FAILED', 'The password is wrong.', { remainingAttempt });
      },
    ],
    [
      'GET /pictures/users/:name',
      'open',
      ({ params: { name } }) => {
        const picture = USER_PICTURES.get(name);
        if (!picture) throw new Refusal(404, 'RESOURCE_NOT_FOUND', 'There is no such picture.');
        return new FileReply(Buffer.from(picture), 'image/svg+xml');
      },
    ],
    [
      'GET /v1/tenant/info/:slug?',
      'open',
      ({ params: { slug }, origin }) => ({
        titleName: organisations.find((each) => each['slug'] === slug)?.['orgName'] ?? 'Quorvel',
        logo: `${origin}/pictures/logo.svg`,
        appLogo: `${origin}/pictures/logo.svg`,
        favicon: `${origin}/pictures/logo.svg`,
      }),
    ],
  ];
}

/** The record with the addresses of its portrait and badges. */
function withPictures(profile: Json, origin: string): Json {
  // A missing name stays missing, so that a profile without a portrait gets no address that leads
  // nowhere.
  const addressOf = (name?: string) => name && `${origin}/pictures/users/${name}`;
  const badges = profile['badgeAssertions'] as Json[];
  // Copies are made of the record and of each badge. Writing the addresses into the stored profile
  // would put the prefix on again at each read.
  return {
    ...profile,
    avatar: addressOf(profile['avatar']),
    badgeAssertions: badges.map((badge) => ({ ...badge, badgeClassImage: addressOf(badge['badgeClassImage']) })),
  };
}

/** What others may see of a user. */
function publicPart({
  id,
  userId,
  identifier,
  firstName,
  lastName,
  rootOrg,
  rootOrgId,
  organisations: own,
}: Json): Json {
  // Fields are picked by name, so a field added to the profile later stays private until it is
  // listed here. E-mail and telephone are left out.
  return { id, userId, identifier, firstName, lastName, rootOrg, rootOrgId, organisations: own };
}
