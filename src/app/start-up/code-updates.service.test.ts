/*
 * Gives the service one installed package after another and checks which experiment key it stores.
 * The common key is 'default' and the app's version 1.0.0 throughout, so the rows differ just in
 * the package.
 */
import { TestBed } from '@angular/core/testing';
import { codeUpdates, type InstalledPackage } from '@platform/code-updates';
import {
  CODEPUSH_EXPERIMENT_SERVICE,
  SHARED_PREFERENCES,
  SYSTEM_SETTINGS_SERVICE,
  TELEMETRY_SERVICE,
} from '@src/config/sdk-tokens';
import { UtilityService } from '@src/services/utility.service';
import { of } from 'rxjs';
import { expect, it, vi } from 'vitest';
import { CodeUpdatesService } from './code-updates.service';

// The last column is the key expected to be stored. A package counts as an experiment if its key
// differs from the common one and its version is the app's; the last row fails on the version
// alone.
it.each<[string, InstalledPackage | undefined, string]>([
  ['none', undefined, ''],
  ['the code that everybody runs', { deploymentKey: 'default', appVersion: '1.0.0' }, ''],
  ['an experiment', { deploymentKey: 'trial', appVersion: '1.0.0' }, 'trial'],
  ['one for another version', { deploymentKey: 'trial', appVersion: '0.9.0' }, ''],
])('marks the telemetry by the installed update: %s', async (_, installed, key) => {
  const getCurrentPackage = vi.spyOn(codeUpdates, 'getCurrentPackage').mockResolvedValue(installed);
  const setExperimentKey = vi.fn(() => of(undefined));
  // The service asks for the settings and preferences when it is made, but this method doesn't use
  // them, so empty objects will do.
  TestBed.configureTestingModule({
    providers: [
      {
        provide: CODEPUSH_EXPERIMENT_SERVICE,
        useValue: {
          getDefaultDeploymentKey: () => of('default'),
          setExperimentKey,
          setExperimentAppVersion: () => of(undefined),
        },
      },
      { provide: SYSTEM_SETTINGS_SERVICE, useValue: {} },
      { provide: SHARED_PREFERENCES, useValue: {} },
      { provide: TELEMETRY_SERVICE, useValue: {} },
      { provide: UtilityService, useValue: { getBuildConfigValue: async () => '1.0.0' } },
    ],
  });
  await TestBed.inject(CodeUpdatesService).checkForExperiment();
  // The key is written in the plain cases too, which is how an earlier mark gets removed.
  expect(setExperimentKey).toHaveBeenCalledExactlyOnceWith(key);
  getCurrentPackage.mockRestore();
});
