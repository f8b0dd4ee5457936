import { expect } from '@playwright/test';
import type { EventNamespace, QuorvelSdk, QuorvelTelemetry } from '../../sdk';
import { Screen } from './screen';

/** The player screen in front, and the player's page in its frame. */
export class PlayerScreen extends Screen {
  get landmark() {
    return this.page.locator('app-player:not(.ion-page-hidden) iframe');
  }

  get frame() {
    return this.landmark.contentFrame();
  }

  /** The page of an HTML lesson. */
  get webPage() {
    return this.frame.frameLocator('#gameArea iframe');
  }

  get endPage() {
    return this.frame.getByRole('region', { name: 'End of the content' });
  }

  get exitQuestion() {
    return this.page.getByRole('alertdialog', { name: this.app.text('CONFIRM') });
  }

  /** A button of the player, by its English name. */
  control(name: string | RegExp) {
    return this.frame.getByRole('button', { name, exact: true });
  }

  /** Answers how to read the player's events of a kind that the SDK stores from now on. */
  async recordEvents() {
    const stored = await this.page.evaluateHandle(() => {
      const events: QuorvelTelemetry.Telemetry[] = [];
      const { eventsBusService } = (window as unknown as { quorvel: QuorvelSdk }).quorvel;
      eventsBusService.events('TELEMETRY' as EventNamespace).subscribe(({ payload }) => events.push(payload as never));
      return events;
    });
    return async (kind: string) =>
      (await stored.jsonValue()).filter(
        (event) => event.eid === kind && event.context.pdata?.pid?.endsWith('.contentplayer'),
      );
  }

  /** Lets the film run up to this second. The player counts the time that was watched: seeking would add nothing. */
  async watchUntil(second: number): Promise<void> {
    await this.frame
      .locator('video')
      .evaluate(
        (video: HTMLVideoElement, time) =>
          new Promise<void>((resolve) =>
            video.addEventListener('timeupdate', () => video.currentTime >= time && resolve(video.pause())),
          ),
        second,
      );
  }

  /** From the end page, which asks whose turn it is when the phone has several users. */
  async replayAs(user: string): Promise<void> {
    await this.control('Replay').click();
    const users = this.frame.getByRole('dialog', { name: 'Users' });
    await users.getByRole('button', { name: user }).click();
    await users.getByRole('button', { name: 'Play', exact: true }).click();
    await expect(this.endPage).toBeHidden();
  }

  /** By the menu's Exit. */
  async exit(): Promise<void> {
    await this.control('Menu').click();
    await this.control('Exit').click();
    await this.closed();
  }

  async closed(): Promise<void> {
    await expect(this.landmark).toHaveCount(0);
  }
}
