/*
 * Starts the SDK with settings made from the native build values and the app's own constants. The
 * order is fixed: the device must be ready before its plugin is asked for the values, AppConfig
 * takes its share of them, and then the SDK is initialised with what sdkConfig makes of them. A
 * failure at one step rejects the promise, and the steps after it don't run.
 */
import { isDevMode } from '@angular/core';
import { type Absence, deviceReady } from '@platform/lifecycle';
import { qvutility } from '@platform/utility';
import { QuorvelSdk, type SdkConfig, serviceSettings } from '@sdk';
import { ContentType } from '@src/app/constants';
import { setUpPartner } from './app-config';

const APP_PACKAGE = 'org.quorvel.app';
const TWO_HOURS = 2 * 60 * 60 * 1000;

/** Starts the SDK; the app draws nothing before it has resolved. `tellAbsence` covers the page while another one has the app. */
export async function quorvelSdkFactory(tellAbsence: (why: Absence) => () => void): Promise<void> {
  await deviceReady(tellAbsence);
  const buildValues = JSON.parse(await qvutility.getBuildConfigValues(APP_PACKAGE));
  setUpPartner(buildValues);
  await QuorvelSdk.instance.init(sdkConfig(buildValues));
  // Set after init, so whoever finds it on window gets a started SDK.
  Object.assign(window, { quorvel: QuorvelSdk.instance });
}

/**
 * serviceSettings is spread after the first settings, so a key they share comes from there, while
 * playerConfig below it has the last word. A build value that is absent is passed on as undefined.
 */
function sdkConfig(buildValues: Record<string, string>): SdkConfig {
  return {
    platform: 'native',
    fileConfig: {},
    sharedPreferencesConfig: {},
    apiConfig: {
      host: buildValues['BASE_URL'],
      user_authentication: {
        redirectUrl: buildValues['OAUTH_REDIRECT_URL'],
        authUrl: '/auth/realms/quorvel/protocol/openid-connect',
        mergeUserHost: buildValues['MERGE_ACCOUNT_BASE_URL'],
        autoMergeApiPath: '/migrate/user/account',
      },
      api_authentication: {
        mobileAppKey: buildValues['MOBILE_APP_KEY'],
        mobileAppSecret: buildValues['MOBILE_APP_SECRET'],
        mobileAppConsumer: buildValues['MOBILE_APP_CONSUMER'],
        channelId: buildValues['CHANNEL_ID'],
        producerId: buildValues['PRODUCER_ID'],
        producerUniqueId: 'quorvel.app',
      },
      cached_requests: { timeToLive: TWO_HOURS },
    },
    eventsBusConfig: { debugMode: !!ngDevMode },
    dbConfig: { dbName: 'PelmaServices.db' },
    ...serviceSettings(),
    playerConfig: {
      showEndPage: false,
      endPage: [{ template: 'assessment', contentType: [ContentType.SELF_ASSESS] }],
      splash: { webLink: '', text: '', icon: '', bgImage: 'assets/icons/splacebackground_1.png' },
      overlay: { enableUserSwitcher: false, showUser: false },
      plugins: [
        { id: 'org.quorvel.player.endpage', ver: '1.1', type: 'plugin' },
        // Shows, with a sample lesson, how a plugin brings an evaluator.
        ...(isDevMode() ? [{ id: 'order', ver: '1.0', type: 'plugin' }] : []),
      ],
    },
  };
}
