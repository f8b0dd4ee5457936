/*
 * Keeps the common deployment key, compares the installed package with it to mark telemetry, and
 * fetches new code. The first two are linked through the experiments service: getSystemConfig()
 * stores the key there that checkForExperiment() reads. checkForCodeUpdates() takes its key from
 * the preferences instead.
 */
import { inject, Injectable } from '@angular/core';
import { codeUpdates } from '@platform/code-updates';
import {
  Environment,
  GenericAppConfig,
  InteractSubtype,
  InteractType,
  PageId,
  PreferenceKey,
  SystemSettingsIds,
} from '@src/app/constants';
import { CODEPUSH_EXPERIMENT_SERVICE, SHARED_PREFERENCES, SYSTEM_SETTINGS_SERVICE } from '@src/config/sdk-tokens';
import { UtilityService } from '@src/services/utility.service';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { firstValueFrom } from 'rxjs';

/** Updates of the app's own code that don't come through a store, and what telemetry has to know of them. */
@Injectable({ providedIn: 'root' })
export class CodeUpdatesService {
  private readonly experiments = inject(CODEPUSH_EXPERIMENT_SERVICE);
  private readonly settings = inject(SYSTEM_SETTINGS_SERVICE);
  private readonly preferences = inject(SHARED_PREFERENCES);
  private readonly utility = inject(UtilityService);
  private readonly telemetry = screenTelemetry(PageId.HOME, Environment.HOME);

  /** Keeps the key of the code that everybody runs. */
  async getSystemConfig(): Promise<void> {
    const { value } = await firstValueFrom(
      this.settings.getSystemSettings({ id: SystemSettingsIds.HOT_CODE_PUSH_KEY }),
    );
    // A missing or empty value is read as an empty object. Then there is no key, and the one
    // stored before stays.
    const { deploymentKey } = JSON.parse(value || '{}');
    if (deploymentKey) await firstValueFrom(this.experiments.setDefaultDeploymentKey(deploymentKey));
  }

  /** Marks the telemetry of a device that runs other code than everybody. */
  async checkForExperiment(): Promise<void> {
    const installed = await codeUpdates.getCurrentPackage();
    // It takes three things: a package, a key other than the common one, and the version of this
    // app. With 'default' as the common key, 'trial' for 1.0.0 counts in app 1.0.0, but 'trial'
    // for 0.9.0 doesn't. Without a package the other two aren't even asked for.
    const isExperiment =
      installed &&
      installed.deploymentKey !== (await firstValueFrom(this.experiments.getDefaultDeploymentKey())) &&
      installed.appVersion === (await this.appVersion());
    // Both values are written in either case, so the mark of an experiment that has ended doesn't
    // stay in the telemetry.
    await firstValueFrom(this.experiments.setExperimentKey(isExperiment ? installed.deploymentKey : ''));
    await firstValueFrom(this.experiments.setExperimentAppVersion(isExperiment ? installed.appVersion : ''));
  }

  async checkForCodeUpdates(): Promise<void> {
    const deploymentKey = await firstValueFrom(this.preferences.getString(PreferenceKey.DEPLOYMENT_KEY));
    // Without the plugin or a key there is nothing to ask for, so this is reported and the method
    // ends.
    if (!codeUpdates.isPresent || !deploymentKey) return this.report(InteractSubtype.HOTCODE_PUSH_KEY_NOT_DEFINED);
    this.report(InteractSubtype.HOTCODE_PUSH_INITIATED, { deploymentKey });
    // The status callback is ignored; the progress goes to the debug log.
    await codeUpdates.sync(
      { deploymentKey },
      () => undefined,
      (received, total) => console.debug(`Code update: ${received} of ${total} bytes`),
    );
  }

  /**
   * A failed read doesn't reject, so checkForExperiment() still gets to write both values.
   */
  private appVersion(): Promise<string> {
    return this.utility.getBuildConfigValue(GenericAppConfig.VERSION_NAME).catch(() => '');
  }

  private report(subtype: InteractSubtype, values?: Record<string, unknown>): void {
    this.telemetry.interact(InteractType.OTHER, subtype, { values });
  }
}
