// What the npm package oidc-provider needs besides accounts, keys and pages of its own, so that the app can sign in there:
//
//   new Provider(platform, { ...signInSettings(app, platform), findAccount, jwks, interactions, … })

const REALM = '/auth/realms/quorvel/protocol/openid-connect';

/**
 * `app` and `platform` are the addresses of the two, without a closing "/".
 * @returns {import('oidc-provider').Configuration}
 */
export const signInSettings = (app, platform) => ({
  clients: [
    {
      client_id: 'android',
      token_endpoint_auth_method: 'none',
      grant_types: ['authorization_code', 'refresh_token'],
      redirect_uris: [`${app}/oauth2callback`],
      post_logout_redirect_uris: [`${app}/oauth2callback`],
    },
  ],
  routes: { authorization: `${REALM}/auth`, token: `${REALM}/token`, end_session: `${REALM}/logout` },
  clientBasedCORS: (_context, origin) => origin === app,
  issueRefreshToken: () => true,
  // A phone that has lost the answer to a renewal asks again with the same token.
  rotateRefreshToken: false,
  // Who merges two accounts signs in to the second one, which ends the first one's session here.
  expiresWithSession: () => false,
  features: {
    rpInitiatedLogout: { enabled: true, logoutSource },
    // Access tokens that the platform can read.
    resourceIndicators: {
      enabled: true,
      defaultResource: () => platform,
      useGrantedResource: () => true,
      getResourceServerInfo: () => ({ scope: '', audience: platform, accessTokenFormat: 'jwt' }),
    },
  },
});

/** Who has signed out in the app isn't asked again, unless somebody else has signed in here since. */
function logoutSource(context, form) {
  const { session, client, entities } = context.oidc;
  // The client's tokens outlive the session, but not its own sign-out.
  if (client) session.authorizationFor(client.clientId).persistsLogout = false;
  const isSure = entities.IdTokenHint?.payload.sub === session.accountId;
  context.body = `<!doctype html>
    <meta name="viewport" content="width=device-width">
    <title>Sign out</title>
    <body style="margin: 30vh 1rem; font: 1rem system-ui; text-align: center">
    ${form}
    <p>Somebody is signed in in this browser.</p>
    <button form="op.logoutForm" name="logout" value="yes">Sign out</button>
    ${isSure ? '<script>document.querySelector("button").click()</script>' : ''}`;
}
