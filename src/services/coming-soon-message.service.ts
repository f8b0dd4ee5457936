/*
 * Searches for a message from the entry outwards and turns the one found into the user's language.
 * Ancestors are fetched only when the entry has no list of messages, and the one at which that
 * search ends serves twice: its list is searched first, then its channel selects the
 * organisation's message. An entry with its own list therefore never reaches the organisation's
 * message, even when the list is empty.
 */
import { inject, Injectable } from '@angular/core';
import type { Content } from '@sdk';
import { ContentConstants, PreferenceKey, SystemSettingsIds } from '@src/app/constants';
import { CONTENT_SERVICE, SHARED_PREFERENCES, SYSTEM_SETTINGS_SERVICE } from '@src/config/sdk-tokens';
import { firstValueFrom } from 'rxjs';
import { TextService } from './text.service';

interface Message {
  value: string;
  /** JSON text: the texts by language code. */
  translations?: string;
}

/** Finds what to tell about an entry of a textbook that has no content yet. */
@Injectable({ providedIn: 'root' })
export class ComingSoonMessageService {
  private readonly contentService = inject(CONTENT_SERVICE);
  private readonly preferences = inject(SHARED_PREFERENCES);
  private readonly systemSettingsService = inject(SYSTEM_SETTINGS_SERVICE);
  private readonly texts = inject(TextService);

  /** The authors' message on the entry or its nearest ancestor, else its organisation's, else the standard text. */
  async getComingSoonMessage(content: Content): Promise<string> {
    const ancestor = altMessages(content) ? undefined : await this.nearestWithMessages(content);
    const message =
      altMessages(ancestor ?? content)?.find(({ key }) => key === ContentConstants.COMING_SOON_MSG) ??
      (await this.organisationMessage(ancestor?.contentData.channel));
    if (!message) {
      return this.texts.translateMessage('CONTENT_IS_BEEING_ADDED', { content_name: content.contentData.name });
    }
    const language = await firstValueFrom(this.preferences.getString(PreferenceKey.SELECTED_LANGUAGE_CODE));
    // Both `||` matter: missing translations are read as an empty object, and an empty translation
    // gives way to the plain text. With the language `hi`, `{"hi":""}` yields `value`.
    // Translations that are not valid JSON reject the whole call.
    return JSON.parse(message.translations || '{}')[language ?? ''] || message.value;
  }

  /** The root when none has messages. */
  private async nearestWithMessages({ hierarchyInfo = [] }: Content): Promise<Content | undefined> {
    let ancestor: Content | undefined;
    // The path runs from the root down, so it is walked backwards on a copy. Fetching one at a
    // time spares the requests for everything above the first ancestor with messages.
    for (const { identifier } of hierarchyInfo.toReversed()) {
      ancestor = await firstValueFrom(
        this.contentService.getChildContents({ contentId: identifier, hierarchyInfo: [] }),
      );
      if (altMessages(ancestor)) break;
    }
    return ancestor;
  }

  private async organisationMessage(channel?: string): Promise<Message | undefined> {
    if (!channel) return undefined;
    const request = { id: SystemSettingsIds.CONTENT_COMING_SOON_MSG };
    const { value } = await firstValueFrom(this.systemSettingsService.getSystemSettings(request));
    const messages: (Message & { rootOrgId: string })[] = JSON.parse(value);
    return messages.find(({ rootOrgId }) => rootOrgId === channel);
  }
}

/**
 * An empty list is truthy and so counts as having messages; only a missing one sends the search
 * further up.
 */
const altMessages = ({ contentData }: Content) => contentData['altMsg'] as (Message & { key: string })[] | undefined;
