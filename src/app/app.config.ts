import { Location } from '@angular/common';
import { HTTP_INTERCEPTORS, HttpClient, provideHttpClient, withInterceptorsFromDi } from '@angular/common/http';
import {
  type ApplicationConfig,
  ErrorHandler,
  inject,
  provideAppInitializer,
  provideZonelessChangeDetection,
} from '@angular/core';
import { provideRouter, RouteReuseStrategy, withNavigationErrorHandler, withRouterConfig } from '@angular/router';
import { IonicRouteStrategy } from '@ionic/angular/ionic-route-strategy';
import { provideIonicAngular } from '@ionic/angular/provide';
import {
  provideTranslateLoader,
  provideTranslateService,
  type TranslateLoader,
  TranslateService,
} from '@ngx-translate/core';
import { QuorvelSdk } from '@sdk';
import { PreferenceKey } from '@src/app/constants';
import { quorvelSdkFactory } from '@src/config/quorvel-sdk-factory';
import { ApiInterceptor } from '@src/services/api-interceptor';
import { CrashAnalyticsErrorLogger } from '@src/services/crash-analytics-error-logger';
import { firstValueFrom } from 'rxjs';
import { routes } from './routes';
import { developmentRoutes } from './routes/development.routes';
import { MissingScriptService } from './start-up/missing-script.service';

export const appConfig: ApplicationConfig = {
  providers: [
    provideZonelessChangeDetection(),
    provideHttpClient(withInterceptorsFromDi()),
    { provide: HTTP_INTERCEPTORS, useClass: ApiInterceptor, multi: true },
    { provide: ErrorHandler, useClass: CrashAnalyticsErrorLogger },
    // The app answers the back button itself, also for what Ionic has opened.
    provideIonicAngular({
      mode: 'md',
      useSetInputAPI: true,
      hardwareBackButton: false,
      scrollPadding: false,
      scrollAssist: true,
    }),
    { provide: RouteReuseStrategy, useClass: IonicRouteStrategy },
    provideRouter(
      routes,
      withNavigationErrorHandler(({ error }) => inject(MissingScriptService).screenFailed(error)),
      withRouterConfig({ resolveNavigationPromiseOnError: true }),
    ),
    provideTranslateService({
      loader: provideTranslateLoader(() => translateHttpLoaderFactory(inject(HttpClient))),
      lang: 'en',
      fallbackLang: 'en',
    }),
    provideAppInitializer(async () => {
      const translate = inject(TranslateService);
      const location = inject(Location);
      // A screen expects what the one before hands it. Only a reload brings that back; a typed address begins at the start.
      const needsNothing = developmentRoutes.some(({ path }) => location.path() === `/${path}`);
      if (!location.getState() && !needsNothing) location.replaceState('/');
      await quorvelSdkFactory();
      await useSelectedLanguage(translate);
    }),
  ],
};

/** Before the first screen, so that it needn't change its language. Without the texts the present language stays. */
async function useSelectedLanguage(translate: TranslateService): Promise<void> {
  const { sharedPreferences } = QuorvelSdk.instance;
  const code = await firstValueFrom(sharedPreferences.getString(PreferenceKey.SELECTED_LANGUAGE_CODE));
  await firstValueFrom(translate.use(code || 'en')).catch((error) => console.error(error));
}

export const translateHttpLoaderFactory = (http: HttpClient): TranslateLoader => ({
  getTranslation: (language) => http.get<Record<string, string>>(`./assets/i18n/${language}.json`),
});
