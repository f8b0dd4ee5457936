/*
 * Takes the stored campaign query, reports it as one telemetry event and opens the link in its
 * utm_content, if there is one. The link goes into the queue of launch actions first and is opened
 * last, after the stored query has been cleared. Without a stored campaign nothing happens.
 */
import { inject, Injectable } from '@angular/core';
import { queueLaunchAction } from '@platform/splash';
import type { CorrelationData } from '@sdk';
import { CorReleationDataType, Environment, InteractSubtype, InteractType, PageId } from '@src/app/constants';
import { SplashScreenService } from '@src/services/splash-screen.service';
import { UtilityService } from '@src/services/utility.service';
import { decoded } from '@src/util/query-values';
import { screenTelemetry } from '@src/util/screen-telemetry';

/** Tells once which campaign has brought the user, and opens the content that it was about. */
@Injectable({ providedIn: 'root' })
export class CampaignService {
  private readonly utility = inject(UtilityService);
  private readonly telemetry = screenTelemetry(PageId.HOME, Environment.HOME);
  private readonly splashScreen = inject(SplashScreenService);

  async getUtmParameter(): Promise<void> {
    const campaign = await this.utility.getUtmInfo();
    if (!campaign) return;
    // This decodes each value once; decoded() below does it a second time.
    const parameters = new URLSearchParams(campaign.val);
    // Links are often encoded twice.
    const content = decoded(parameters.get('utm_content') ?? '');
    if (content) queueLaunchAction({ type: 'DEEPLINK', payload: { url: content } });
    const correlation = [...correlationOf(parameters), ...channelOf(content)];
    const values = { utm_data: campaign.val };
    this.telemetry.interact(InteractType.OTHER, InteractSubtype.UTM_INFO, { values, correlation });
    // This is what makes it "once": the next call finds no campaign and returns. If clearing
    // fails, the link stays queued but isn't opened here.
    await this.utility.clearUtmInfo();
    if (content) await this.splashScreen.handleQuorvelSplashScreenActions();
  }
}

/** One entry for each name: utm_source=x gives {id: UtmSource, type: x}. */
function correlationOf(parameters: URLSearchParams): CorrelationData[] {
  // The Set drops repeated names, and getAll joins their values: a=1&a=2 gives one entry, {id: A,
  // type: "1,2"}. The pattern takes each underscore together with the letter after it, so the
  // underscore vanishes and the letter is raised.
  return [...new Set(parameters.keys())].map((name) => ({
    id: name.replace(/(?:^|_)([^_]?)/g, (_, letter: string) => letter.toUpperCase()),
    type: decoded(parameters.getAll(name).join(',')),
  }));
}

/**
 * A link with ?channel=vasantpur gives one SOURCE entry. The check comes first because new URL
 * throws on text that is no address, such as a plain word or nothing.
 */
function channelOf(content: string): CorrelationData[] {
  if (!URL.canParse(content)) return [];
  const channel = new URL(content).searchParams.get('channel');
  return channel ? [{ id: CorReleationDataType.SOURCE, type: channel }] : [];
}
