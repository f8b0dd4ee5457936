/*
 * Connects the content player to the app's services. The player calls a function on `window` with
 * a method name and arguments; the name is looked up in one table, whose entries ask the SDK,
 * publish an app event or only warn on the console. That function is there only once
 * `handleAction()` has run. Separately, lesson documents are fetched as bytes, decoded and then
 * parsed as markup or as JSON.
 */
import { HttpClient } from '@angular/common/http';
import { inject, Injectable } from '@angular/core';
import { decodeDocument, readLessonXml } from '@platform/player/lesson-xml';
import type { PlayerAction, PlayerActions } from '@platform/player/types';
import type { ContentFeedback, RelevantContentRequest } from '@sdk';
import { CONTENT_FEEDBACK_SERVICE, CONTENT_SERVICE, PROFILE_SERVICE, TELEMETRY_SERVICE } from '@src/config/sdk-tokens';
import { activeProfile } from '@src/util/active-profile';
import { firstValueFrom } from 'rxjs';
import { Events } from './events.service';

/** Answers what the content player asks of the app, and reads the documents of lessons for it. */
@Injectable({ providedIn: 'root' })
export class CanvasPlayerService {
  private readonly contents = inject(CONTENT_SERVICE);
  private readonly feedback = inject(CONTENT_FEEDBACK_SERVICE);
  private readonly profiles = inject(PROFILE_SERVICE);
  private readonly telemetry = inject(TELEMETRY_SERVICE);
  private readonly events = inject(Events);
  private readonly http = inject(HttpClient);

  private readonly actions: PlayerActions = {
    getCurrentUser: () => activeProfile(this.profiles),
    getAllUserProfile: (request) => firstValueFrom(this.profiles.getAllProfiles(request)),
    setUser: (uid) => firstValueFrom(this.profiles.setActiveSessionForProfile(uid)),
    getContent: (contentId) => firstValueFrom(this.contents.getContentDetails({ contentId })),
    getContentList: (filter) => firstValueFrom(this.contents.getContents(filter)),
    // The request arrives as JSON text. Because the entry is async, text that doesn't parse
    // rejects the promise instead of throwing into the player's call. `shouldConvertBasePath`
    // stands after the spread, so it is true whatever the request says.
    getRelevantContent: async (json) => {
      const request = JSON.parse(json) as RelevantContentRequest;
      return firstValueFrom(this.contents.getRelevantContent({ ...request, shouldConvertBasePath: true }));
    },
    sendFeedback: (feedback) => firstValueFrom(this.feedback.sendFeedback(feedback as ContentFeedback)),
    // This and the next entry publish the same event; a listener can tell them apart only by
    // `showConfirmBox`.
    endPelmaCanvas: () => this.events.publish('endPelmaCanvas', { showConfirmBox: false }),
    showExitConfirmPopup: () => this.events.publish('endPelmaCanvas', { showConfirmBox: true }),
    send: (event) => this.store(event),
    getRelatedContent: () => console.warn('getRelatedContent to be defined'),
    languageSearch: () => console.warn('languageSearch to be defined'),
    endContent: () => console.warn('endContent to be defined'),
    launchContent: () => console.warn('launchContent to be defined'),
  };

  /** Puts `handleAction` on the app's window, where the player's frame calls it. */
  handleAction(): void {
    // Only the table's own names count, so an inherited one such as `toString` gets the warning
    // instead of being called. The arguments come as one array and are spread:
    // `handleAction('getContent', ['x'])` runs `getContent('x')`. An unknown name returns
    // undefined.
    const handleAction = (methodName: PlayerAction, params: unknown[] = []): unknown =>
      Object.hasOwn(this.actions, methodName)
        ? Reflect.apply(this.actions[methodName], undefined, params)
        : console.warn('Please use valid method');
    Object.assign(window, { handleAction });
  }

  /** The lesson document in the markup file at an address. */
  async xmlToJSon(path: string): Promise<object> {
    // The download is awaited inside the `try`, so a failed request ends in the same error as
    // unreadable markup; `cause` tells which it was.
    try {
      return readLessonXml(await this.readText(path));
    } catch (cause) {
      throw new Error('Unable to convert', { cause });
    }
  }

  /** The lesson document in the JSON file at an address. */
  async readJSON(path: string): Promise<object> {
    try {
      return JSON.parse(await this.readText(path)) as object;
    } catch (cause) {
      throw new Error('Unable to read JSON', { cause });
    }
  }

  /** Not read as text by the browser, which would take every encoding for the usual one. */
  private async readText(path: string): Promise<string> {
    return decodeDocument(await firstValueFrom(this.http.get(path, { responseType: 'arraybuffer' })));
  }

  /**
   * Returns at once, without waiting for the event to be saved. The failure is caught here because
   * the player gets no promise on which it could handle it.
   */
  private store(event: string): void {
    firstValueFrom(this.telemetry.saveTelemetry(event)).catch((error) =>
      console.error('An event of the player was not stored', error),
    );
  }
}
