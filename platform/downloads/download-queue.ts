import { files } from '../files';
import { noteFull, noteRoom } from '../files/fullness';
import { explained, folderAt, ifThere, locate, locateInside, on, split } from '../files/opfs';
import { connectionType, onNetworkChange } from '../network';
import { openPreferences } from '../preferences';
import { Setbacks } from './setbacks';
import { SpeedMeter } from './speed-meter';
import { transfer, type TransferEnd } from './transfer';
import { DownloadState, type DownloadEntry, type DownloadManager, type DownloadOrder, type SpeedLog } from './types';

/** Those that are held up by their servers don't count. */
const AT_ONCE = 3;
const FIRST_PAUSE = 300;
const LONGEST_PAUSE = 60_000;

interface Download extends DownloadEntry {
  uri: string;
  /** The version of the file that is being received. */
  version?: string;
}

interface Run {
  stop: AbortController;
  ended: Promise<void>;
}

/** The list of downloads, which outlives the app, and those of them that run. It is read, and gone on with, at the first call. */
export class DownloadQueue implements DownloadManager {
  private readonly downloads = new Map<string, Download>();
  private readonly runs = new Map<string, Run>();
  private readonly speeds = new SpeedMeter();
  /** Tells the end of each download, in an event of its name. */
  private readonly ends = new EventTarget();
  private reading?: Promise<void>;

  async enqueue({ uri, subPath }: DownloadOrder): Promise<string> {
    await this.read();
    if (!/^https?:\/\//i.test(uri)) throw new Error(`This address can't be downloaded: ${uri}`);
    const localUri = uriOf(subPath);
    const known = this.findAt(localUri);
    // A second order for a file in the making doesn't begin anew; a complete one is compared with the server's.
    const download = known && withoutQuery(known.uri) === withoutQuery(uri) ? known : this.add(uri, localUri);
    download.uri = uri;
    if (known && known !== download) await this.drop(known);
    if (!this.runs.has(download.id)) download.status = DownloadState.Pending;
    if (download === known) this.saveQuietly();
    else await this.saveNew(download);
    this.startNext();
    return download.id;
  }

  async query(id: string): Promise<DownloadEntry | undefined> {
    await this.read();
    const download = this.downloads.get(id);
    return download && { ...download };
  }

  async ended(id: string): Promise<void> {
    await this.read();
    const download = this.downloads.get(id);
    if (!download || (hasEnded(download) && !this.runs.has(id))) return;
    await new Promise((resolve) => this.ends.addEventListener(id, resolve, { once: true }));
  }

  async findId(subPath: string): Promise<string | undefined> {
    await this.read();
    return this.findAt(uriOf(subPath))?.id;
  }

  async remove(id: string): Promise<number> {
    await this.read();
    const download = this.downloads.get(id);
    if (!download) return 0;
    await this.drop(download);
    try {
      await removeFile(locate(download.localUri));
    } catch (error) {
      // It is in use: the download stays known, so that it can be removed later.
      this.downloads.set(id, { ...download, status: DownloadState.Failed });
      throw error;
    }
    await this.save();
    return 1;
  }

  async fetchSpeedLog(): Promise<SpeedLog> {
    await this.read();
    return this.speeds.take();
  }

  private findAt(localUri: string): Download | undefined {
    return [...this.downloads.values()].find((download) => download.localUri === localUri);
  }

  private add(uri: string, localUri: string): Download {
    const id = crypto.randomUUID();
    const download = { id, uri, localUri, bytesDownloadedSoFar: 0, totalSizeBytes: -1, status: DownloadState.Pending };
    this.downloads.set(id, download);
    return download;
  }

  /** Ends a download and forgets it, with the piece that is here. */
  private async drop({ id }: Download): Promise<void> {
    this.downloads.delete(id);
    const run = this.runs.get(id);
    run?.stop.abort();
    await run?.ended;
    this.tellEnd(id);
    await removeFile(partialOf(id));
  }

  private tellEnd(id: string): void {
    this.ends.dispatchEvent(new Event(id));
  }

  private startNext(): void {
    for (const download of this.downloads.values()) {
      if ([...this.runs.keys()].filter((id) => !this.downloads.get(id)?.isHeldUp).length >= AT_ONCE) return;
      if (download.status === DownloadState.Pending && !this.runs.has(download.id)) this.start(download);
    }
  }

  private start(download: Download): void {
    const stop = new AbortController();
    const ended = this.run(download, stop.signal).finally(() => {
      this.runs.delete(download.id);
      this.tellEnd(download.id);
      this.startNext();
    });
    this.runs.set(download.id, { stop, ended });
  }

  private async run(download: Download, stop: AbortSignal): Promise<void> {
    const setbacks = new Setbacks();
    let pause = FIRST_PAUSE;
    while (!stop.aborted) {
      const before = download.bytesDownloadedSoFar;
      const { end, hasBegunAnew } = await this.attempt(download, stop);
      if (stop.aborted) return;
      if (end.is !== 'interrupted') return this.finish(download, end);
      const { bytesDownloadedSoFar: received, version } = download;
      if (setbacks.add({ end, hasBegunAnew, received, version }))
        return this.finish(download, { ...end, is: 'failed' });
      if (end.isServerFailure || end.isBusy) this.letOthersPass(download);
      download.status = DownloadState.Paused;
      download.reason = end.reason;
      if (received > before) pause = FIRST_PAUSE;
      await rest(pause, stop);
      pause = Math.min(pause * 2, LONGEST_PAUSE);
    }
  }

  private async attempt(download: Download, stop: AbortSignal): Promise<{ end: TransferEnd; hasBegunAnew: boolean }> {
    download.status = DownloadState.Running;
    download.reason = undefined;
    const { id, uri, version, localUri } = download;
    let heardAt: number | undefined;
    let hasBegunAnew = false;
    const end = await transfer(
      { uri, version, partial: partialOf(id), place: locate(localUri) },
      (progress) => {
        const now = performance.now();
        // The first report tells what earlier attempts have brought.
        if (heardAt) this.speeds.add(progress.received - download.bytesDownloadedSoFar, now - heardAt);
        else hasBegunAnew = progress.received === 0;
        heardAt = now;
        if (progress.received > download.bytesDownloadedSoFar) download.isHeldUp = false;
        download.bytesDownloadedSoFar = progress.received;
        download.totalSizeBytes = progress.total;
        if (progress.version === download.version) return;
        download.version = progress.version;
        this.saveQuietly();
      },
      () => this.letOthersPass(download),
      stop,
    );
    return { end, hasBegunAnew };
  }

  private letOthersPass(download: Download): void {
    download.isHeldUp = true;
    this.startNext();
  }

  private finish(download: Download, end: TransferEnd): void {
    download.isHeldUp = false;
    const failure = end.is === 'done' ? undefined : end;
    download.status = failure ? DownloadState.Failed : DownloadState.Successful;
    download.reason = failure?.reason;
    download.isOutOfSpace = failure?.isFull;
    download.isRefused = failure?.isRefused;
    if (!failure) noteRoom();
    else if (failure.isFull) noteFull().catch(console.warn);
    this.saveQuietly();
  }

  private read(): Promise<void> {
    this.reading ??= store()
      .getString('list', '[]')
      .then((text) => {
        for (const download of JSON.parse(text) as Download[]) {
          if (!hasEnded(download)) Object.assign(download, { status: DownloadState.Pending, isHeldUp: false });
          this.downloads.set(download.id, download);
        }
        this.startNext();
      })
      .catch((error) => {
        // The next call tries again.
        this.reading = undefined;
        throw error;
      });
    return this.reading;
  }

  private async saveNew(download: Download): Promise<void> {
    try {
      await this.save();
    } catch (error) {
      // Its caller never learns the id: it must not begin with a later order.
      await this.drop(download);
      throw error;
    }
  }

  private save(): Promise<void> {
    return store().putString('list', JSON.stringify([...this.downloads.values()]));
  }

  /** While a download runs nobody waits for the list; a lost line costs a second look at the server. */
  private saveQuietly(): void {
    this.save().catch((error) => console.warn('The list of downloads was not stored:', error));
  }
}

const hasEnded = ({ status }: Download) => [DownloadState.Successful, DownloadState.Failed].includes(status);

const store = () => openPreferences('downloads');

const uriOf = (subPath: string) => `file:///${locateInside(files.downloadDirectory, subPath)}`;

/** Signatures in an address change; the file behind it is the same. */
const withoutQuery = (uri: string) => uri.split('?')[0];

/** Pieces lie outside the folders that the app sees. */
const partialOf = (id: string) => `device/downloading/${id}`;

async function removeFile(place: string): Promise<void> {
  const [folder, name] = split(place);
  const parent = await ifThere(folderAt(folder));
  if (parent) await ifThere(explained(place, () => on(parent, (handle) => handle.removeEntry(name))));
}

/** Waits for a while, or as long as there is no connection. */
function rest(milliseconds: number, stop: AbortSignal): Promise<void> {
  return new Promise((resolve) => {
    const end = () => {
      clearTimeout(timer);
      stopListening();
      resolve();
    };
    const timer = connectionType() === 'none' ? undefined : setTimeout(end, milliseconds);
    const stopListening = onNetworkChange((type) => type === 'online' && end());
    stop.addEventListener('abort', end);
  });
}
