import { firstValueFrom } from 'rxjs';
import type { CourseContext, Enrolment } from '../course/types';
import { ContentKeys } from '../preference-keys';
import type { SharedPreferences } from '../preferences/types';
import type { QuorvelTelemetry } from '../telemetry/types';
import { parseList } from '../util/parse-record';

/** The answers of a play and its end. With a course they are to count there, and otherwise in the reports. */
export interface EndedPlay {
  events: QuorvelTelemetry.Telemetry[];
  course?: CourseContext & Enrolment;
}

/** Notes beside the database what is still to be stored there: it can be busy for longer than the app lives. */
export class EndedPlays {
  private readonly unstored = new Set<EndedPlay>();

  constructor(private readonly preferences: SharedPreferences) {}

  /** Those that the last session had no time to store. */
  async left(): Promise<EndedPlay[]> {
    return parseList(await firstValueFrom(this.preferences.getString(ContentKeys.KEY_ENDED_PLAYS))) ?? [];
  }

  /** Fails as `stored` does. */
  async noteUntil(stored: Promise<unknown>, play: EndedPlay): Promise<void> {
    this.unstored.add(play);
    await Promise.allSettled([stored, this.write()]);
    this.unstored.delete(play);
    await this.write();
    await stored;
  }

  private write(): Promise<unknown> {
    const text = JSON.stringify([...this.unstored]);
    return firstValueFrom(this.preferences.putString(ContentKeys.KEY_ENDED_PLAYS, text));
  }
}
