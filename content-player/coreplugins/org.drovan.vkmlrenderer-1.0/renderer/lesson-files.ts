import { fetchWhole, patientFetch } from '../../media/patient-fetch';

/** What a plugin can't work without. */
const CODE = /\/content-plugins\/.+\.(js|json|css|html)$/i;

/** Brings the files of one lesson. */
export class LessonFiles {
  private readonly needed = new Map<string, Promise<Response>>();

  /** For what the lesson can't start without. A guest asks again for what was read to find out that it is one. */
  async fetchNeeded(address: string, signal: AbortSignal): Promise<Response> {
    const file = this.needed.get(address) ?? fetchWhole(address, signal);
    this.needed.set(address, file);
    return (await file).clone();
  }

  /** Without a picture a stage goes on, so nobody is told that it doesn't come. */
  fetchForGuest(address: string, signal: AbortSignal): Promise<Response> {
    if (this.needed.has(address) || CODE.test(address)) return this.fetchNeeded(address, signal);
    return patientFetch(address, { signal });
  }
}
