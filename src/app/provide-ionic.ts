import { type EnvironmentProviders, makeEnvironmentProviders, provideAppInitializer } from '@angular/core';
import { AngularDelegate, ConfigToken } from '@ionic/angular/common';
import { initialize, type IonicConfig } from '@ionic/core/components';

/**
 * Starts Ionic. Its own `provideIonicAngular` does the same, but brings modals and popovers into the first script, which
 * `PopoverService` loads when the first one opens.
 */
export const provideIonic = (config: IonicConfig & { useSetInputAPI: boolean }): EnvironmentProviders =>
  makeEnvironmentProviders([
    { provide: ConfigToken, useValue: config },
    AngularDelegate,
    provideAppInitializer(() => {
      // Without it Ionic's styles hide every element as one that has yet to load.
      document.documentElement.classList.add('ion-ce');
      initialize(config);
    }),
  ]);
