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

/** Who has signed out in the app isn't asked again: the app shows this page to nobody. */
function logoutSource(context, form) {
  const { session, entities } = context.oidc;
  const isSure = entities.IdTokenHint?.payload.sub === session.accountId;
  context.body = `<!doctype html>
    <title>Sign out</title>
    ${form}
    <button form="op.logoutForm" name="logout" value="yes">Sign out</button>
    ${isSure ? '<script>document.querySelector("button").click()</script>' : ''}`;
}
