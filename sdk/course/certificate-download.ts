/*
 * Gets a signed address for a certificate, hands it to the download manager and asks about that
 * download every second until it has succeeded or failed.
 */
import { type DownloadManager, DownloadState } from '@platform/downloads';
import { defer, exhaustMap, first, interval, map, type Observable, switchMap } from 'rxjs';
import type { AppInfo } from '../device/types';
import { FileUtil } from '../util/paths';
import type { CourseRequests } from './course-requests';
import { CertificateDownloadError, type CourseCertificate } from './types';

const POLL_INTERVAL = 1000;

/** Fetches certificates with the device's download manager, past the queue of contents. */
export class CertificateDownload {
  constructor(
    private readonly requests: CourseRequests,
    private readonly downloads: DownloadManager,
    private readonly appInfo: AppInfo,
  ) {}

  /** Emits where the file is. Unsubscribing ends the watching, not the download. */
  run(certificate: CourseCertificate): Observable<{ path: string }> {
    // Each subscription signs and enqueues anew. A tick that comes while a query is still running
    // is skipped, so queries never overlap.
    return defer(() => this.enqueue(certificate)).pipe(
      switchMap((id) => interval(POLL_INTERVAL).pipe(exhaustMap(() => this.downloads.query(id)))),
      map((entry) => {
        // An entry that the manager no longer knows counts as failed, with no reason given.
        if (!entry || entry.status === DownloadState.Failed) throw new CertificateDownloadError(entry?.reason);
        return entry;
      }),
      first(({ status }) => status === DownloadState.Successful),
      map(({ localUri }) => ({ path: localUri })),
    );
  }

  private async enqueue({ url, token }: CourseCertificate): Promise<string> {
    // Signing comes first, and its failure leaves nothing enqueued. The file name is taken from
    // the unsigned address.
    return this.downloads.enqueue({
      uri: await this.requests.signCertificate(url),
      title: token,
      description: '',
      mimeType: 'application/pdf',
      subPath: `${this.appInfo.getVersionName()}/${FileUtil.getFileName(url)}`,
    });
  }
}
