import { Location, PlatformLocation } from '@angular/common';
import { HTTP_INTERCEPTORS, HttpClient, provideHttpClient, withInterceptorsFromDi } from '@angular/common/http';
import {
  type ApplicationConfig,
  ErrorHandler,
  inject,
  Injector,
  provideAppInitializer,
  provideZonelessChangeDetection,
} from '@angular/core';
import {
  provideRouter,
  RouteReuseStrategy,
  type Routes,
  withNavigationErrorHandler,
  withRouterConfig,
} from '@angular/router';
import { IonicRouteStrategy } from '@ionic/angular/ionic-route-strategy';
import {
  provideTranslateLoader,
  provideTranslateParser,
  provideTranslateService,
  type TranslateLoader,
  TranslateService,
} from '@ngx-translate/core';
import { styled } from '@platform/splash/start';
import { QuorvelSdk } from '@sdk';
import { tellAbsence } from '@src/absence';
import { PreferenceKey, RouterLinks } from '@src/app/constants';
import { quorvelSdkFactory } from '@src/config/quorvel-sdk-factory';
import { sdkDriverFactory } from '@src/config/sdk-tokens';
import { ApiInterceptor } from '@src/services/api-interceptor';
import { CrashAnalyticsErrorLogger } from '@src/services/crash-analytics-error-logger';
import { FirstStartService } from '@src/services/first-start.service';
import { PhoneUserService } from '@src/services/user-groups/phone-user.service';
import { WithheldRepliesService } from '@src/services/withheld-replies.service';
import { NamesInTexts } from '@src/util/names-in-texts';
import { firstValueFrom } from 'rxjs';
import { PageHistory } from './page-history';
import { provideIonic } from './provide-ionic';
import { routes } from './routes';
import { developmentRoutes } from './routes/development.routes';
import { downloadsRoutes } from './routes/downloads.routes';
import { reportsRoutes } from './routes/reports.routes';
import { settingsRoutes } from './routes/settings.routes';
import { usersRoutes } from './routes/users.routes';
import { LostDataService } from './start-up/lost-data.service';
import { MissingScriptService } from './start-up/missing-script.service';

export const appConfig: ApplicationConfig = {
  providers: [
    provideZonelessChangeDetection(),
    provideHttpClient(withInterceptorsFromDi()),
    { provide: HTTP_INTERCEPTORS, useClass: ApiInterceptor, multi: true },
    { provide: ErrorHandler, useClass: CrashAnalyticsErrorLogger },
    sdkDriverFactory(),
    // The app answers the back button itself, also for what Ionic has opened.
    provideIonic({
      mode: 'md',
      useSetInputAPI: true,
      hardwareBackButton: false,
      scrollPadding: false,
      scrollAssist: true,
    }),
    { provide: PlatformLocation, useClass: PageHistory },
    { provide: RouteReuseStrategy, useClass: IonicRouteStrategy },
    provideRouter(
      routes,
      withNavigationErrorHandler(({ error }) => inject(MissingScriptService).screenFailed(error)),
      withRouterConfig({ resolveNavigationPromiseOnError: true }),
    ),
    provideTranslateService({
      loader: provideTranslateLoader(() => translateHttpLoaderFactory(inject(HttpClient))),
      parser: provideTranslateParser(NamesInTexts),
      lang: 'en',
      fallbackLang: 'en',
    }),
    provideAppInitializer(styled),
    provideAppInitializer(async () => {
      const translate = inject(TranslateService);
      const location = inject(Location);
      const injector = inject(Injector);
      await quorvelSdkFactory((why) => tellAbsence(translate, why));
      injector.get(WithheldRepliesService).watch();
      // The screens of the last run were another user's.
      const isNewUser = await injector
        .get(PhoneUserService)
        .settle()
        .catch((error) => console.error('It is not certain who uses the phone', error));
      const asksAgain = await injector.get(LostDataService).askAgain();
      if (isNewUser || asksAgain || !(await mayStay(location, injector.get(FirstStartService))))
        location.replaceState('/');
      await useSelectedLanguage(translate);
    }),
  ],
};

/** These screens need nothing but a user who is past the first start. */
const OWN_ADDRESSES: string[] = [
  RouterLinks.COURSE_TAB,
  RouterLinks.DOWNLOAD_TAB,
  `/${RouterLinks.RESOURCES}`,
  // Those among them that do need a state go to their parent.
  ...addressesOf([...usersRoutes, ...reportsRoutes, ...settingsRoutes, ...downloadsRoutes]),
];

function addressesOf(family: Routes, parent = ''): string[] {
  return family.flatMap(({ path, children }) => {
    const address = path ? `${parent}/${path}` : parent;
    return children ? addressesOf(children, address) : address;
  });
}

/** A screen expects what the one before hands it. Only a reload brings that back; a typed address begins at the start. */
async function mayStay(location: Location, firstStart: FirstStartService): Promise<boolean> {
  // A bookmark has the mark that tells one page of a screen from another.
  const [address] = location.path().split(';');
  const isSignedIn = !!(await firstValueFrom(QuorvelSdk.instance.authService.getSession()).catch(() => undefined));
  const profileTabs = [RouterLinks.GUEST_PROFILE_TAB, RouterLinks.PROFILE_TAB];
  const [profileTab, othersTab] = isSignedIn ? profileTabs.reverse() : profileTabs;
  // The app may have been closed between a sign-in and the tabs that follow it.
  if (location.getState()) return address !== othersTab;
  if (developmentRoutes.some(({ path }) => address === `/${path}`)) return true;
  if (![...OWN_ADDRESSES, profileTab].includes(address)) return false;
  return firstStart.isOver();
}

/**
 * Before the first screen, so that it needn't change its language. Without the texts the present language stays; without any
 * there is nothing to read.
 */
async function useSelectedLanguage(translate: TranslateService): Promise<void> {
  const { sharedPreferences } = QuorvelSdk.instance;
  const code = await firstValueFrom(sharedPreferences.getString(PreferenceKey.SELECTED_LANGUAGE_CODE));
  await firstValueFrom(translate.use(code || 'en')).catch((error) => {
    if (!translate.getLangs().length) throw error;
    console.error(error);
  });
}

export const translateHttpLoaderFactory = (http: HttpClient): TranslateLoader => ({
  getTranslation: (language) => http.get<Record<string, string>>(`./assets/i18n/${language}.json`),
});
