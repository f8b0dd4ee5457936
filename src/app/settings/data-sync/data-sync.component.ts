/*
 * Lets the user choose when telemetry goes out, and gets it off the device by an upload or as a
 * shared archive. The mode runs in a circle: init() reads it into dataSyncType, onSelected() sets
 * the signal first and stores the mode afterwards, and a store that fails runs init() again to
 * show what is really kept. Both buttons go through sync(), which turns a rejection into a plain
 * answer. So a failed upload becomes a toast in onSyncClick, and doesn't keep shareTelemetry from
 * exporting what is left.
 */
import { ChangeDetectionStrategy, Component, inject, signal } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { IonContent } from '@ionic/angular/ion-content';
import { files } from '@platform/files';
import { emptyOutbox } from '@platform/sharing';
import { ArchiveObjectType, ObjectNotFoundError, TelemetryAutoSyncModes, type TelemetrySyncStat } from '@sdk';
import { logFailure } from '@sdk/util/log-failure';
import { RadioListComponent } from '@src/app/components/radio-list/radio-list.component';
import { Environment, InteractSubtype, InteractType, PageId } from '@src/app/constants';
import { ARCHIVE_SERVICE, TELEMETRY_SERVICE } from '@src/config/sdk-tokens';
import { TranslatePipe } from '@src/pipes/translate.pipe';
import { AppHeaderService } from '@src/services/app-header.service';
import { LoaderService } from '@src/services/loader.service';
import { SharingService } from '@src/services/sharing.service';
import { ToastService } from '@src/services/toast.service';
import { backWithTelemetry } from '@src/util/back-with-telemetry';
import { dayAndTime } from '@src/util/dates';
import { newestOnly } from '@src/util/newest-only';
import { nextPaint } from '@src/util/next-paint';
import { oneAtATime } from '@src/util/one-at-a-time';
import { screenTelemetry } from '@src/util/screen-telemetry';
import { whileShown } from '@src/util/while-shown';
import { firstValueFrom, lastValueFrom, map } from 'rxjs';

const { OFF, OVER_WIFI, ALWAYS_ON } = TelemetryAutoSyncModes;

/** When telemetry is uploaded; and two ways to get it off the device now. */
@Component({
  selector: 'app-data-sync',
  imports: [IonContent, RadioListComponent, TranslatePipe],
  templateUrl: './data-sync.component.html',
  styleUrl: './data-sync.component.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class DataSyncComponent {
  private readonly archives = inject(ARCHIVE_SERVICE);
  private readonly sdkTelemetry = inject(TELEMETRY_SERVICE);
  private readonly loaders = inject(LoaderService);
  private readonly toasts = inject(ToastService);
  private readonly header = inject(AppHeaderService);
  private readonly sharing = inject(SharingService);
  private readonly telemetry = screenTelemetry(PageId.SETTINGS_DATASYNC, Environment.SETTINGS);
  private readonly isShown = whileShown(() => this.header.showHeaderWithBackButton());
  /**
   * Each call begins a choice and gives back a check that tells whether a later one has begun
   * since.
   */
  private readonly beginChoice = newestOnly();

  protected readonly OPTIONS = [
    { value: OFF, label: 'OFF' },
    { value: OVER_WIFI, label: 'OVER_WIFI' },
    { value: ALWAYS_ON, label: 'ALWAYS_ON' },
  ] as const;
  /** Empty until the stored mode has been read. */
  protected readonly dataSyncType = signal('');
  /**
   * A timestamp of 0 or none becomes undefined, not a day in 1970. The signal is also undefined
   * before the first answer, so the template can't tell "not read yet" from "never synced".
   */
  protected readonly lastSyncDateTime = toSignal(
    this.sdkTelemetry.lastSyncedTimestamp().pipe(map((time) => (time ? dayAndTime(time) : undefined))),
  );

  constructor() {
    backWithTelemetry(this.telemetry);
    // A constructor can't wait, so the rejection has to be caught here. The signal then keeps its
    // initial value.
    this.init().catch((error) => console.error('The sync mode was not read', error));
    this.telemetry.viewed();
  }

  protected async onSelected(mode: string): Promise<void> {
    const isOutdated = this.beginChoice();
    // Set before the mode is stored, so the list follows the tap at once. The catch below has to
    // undo this.
    this.dataSyncType.set(mode);
    this.telemetry.touched(InteractSubtype.DATA_SYNC_TYPE, { values: { dataSyncType: mode } });
    try {
      await firstValueFrom(this.sdkTelemetry.autoSync.setSyncMode(mode));
    } catch (error) {
      // Who has chosen "off" must not go on paying for data unawares.
      console.error('The sync mode was not stored', error);
      this.toasts.showToast('SOMETHING_WENT_WRONG');
      // A choice that is taken back before the next drawing is no change for the binding, but the browser shows it already.
      await nextPaint();
      // If OFF fails after OVER_WIFI has been tapped, the check for OFF is true and nothing is
      // read again: the older failure must not overwrite the newer choice.
      if (!isOutdated()) await this.init().catch(console.error);
    }
  }

  protected readonly onSyncClick = oneAtATime(async () => {
    this.telemetry.touched(InteractSubtype.MANUALSYNC_INITIATED);
    const { error, syncedEventCount, syncedFileSize = 0 } = await this.loaders.withLoader(this.sync(true));
    // Has to come before the count: a failed answer holds just the error, and its missing count
    // would pass for "nothing to sync".
    if (error) {
      logFailure('The telemetry was not synced', error);
      return this.toasts.showToast('DATA_SYNC_FAILURE');
    }
    if (!syncedEventCount) return this.toasts.showToast('DATA_SYNC_NOTHING_TO_SYNC');
    // A kilobyte is 1000 bytes here: 2500 gives "2.5". A missing size has become 0 above, so this
    // can't turn into NaN.
    const values = { SizeOfFileInKB: String(syncedFileSize / 1000) };
    this.telemetry.interact(InteractType.OTHER, InteractSubtype.MANUALSYNC_SUCCESS, { values });
    this.toasts.showToast('DATA_SYNC_SUCCESSFUL');
  });

  protected readonly shareTelemetry = oneAtATime(async () => {
    this.telemetry.touched(InteractSubtype.SHARE_TELEMETRY_CLICKED);
    try {
      const file = await this.loaders.withLoader(this.exportUnsent());
      // The export may outlast the user's stay. Once she has left, no share dialog opens over the
      // next screen.
      if (this.isShown()) await this.sharing.share({ file });
    } catch (error) {
      // Having nothing to export is an ordinary outcome, so it has a toast of its own and isn't
      // logged as an error.
      if (error instanceof ObjectNotFoundError) return this.toasts.showToast('SHARE_TELEMETRY_NO_DATA_FOUND');
      console.error('The telemetry was not shared', error);
      this.toasts.showToast('SHARE_TELEMETRY_FAILED');
    }
  });

  private async init(): Promise<void> {
    const stored = await firstValueFrom(this.sdkTelemetry.autoSync.getSyncMode());
    // Whatever is stored besides the two named modes, also nothing at all, shows as ALWAYS_ON.
    this.dataSyncType.set(stored === OFF || stored === OVER_WIFI ? stored : ALWAYS_ON);
  }

  /** Packs all events, however few. Every failure is in the answer. */
  private sync(ignoreAutoSyncMode: boolean): Promise<Partial<TelemetrySyncStat>> {
    const syncing = this.sdkTelemetry.sync({ ignoreAutoSyncMode, ignoreSyncThreshold: true });
    // A stream that ends without a value rejects as well, and arrives as an error in the same way.
    return firstValueFrom(syncing).catch((error) => ({ error }));
  }

  /** Uploads what the mode allows, and answers the archive of the rest. */
  private async exportUnsent(): Promise<string> {
    // The answer is dropped on purpose: after a failed upload, or one that the mode forbids, the
    // events are still there for the archive.
    await this.sync(false);
    // Waits until the export has completed, so the file isn't moved while it may still be written.
    const { filePath } = await lastValueFrom(
      this.archives.export({ objects: [{ type: ArchiveObjectType.TELEMETRY }] }),
    );
    // Where it was made, each archive would stay for good.
    return (await files.move(filePath!, await emptyOutbox())).nativeURL;
  }
}
