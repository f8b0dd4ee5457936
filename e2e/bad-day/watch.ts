import { expect, type Page } from '@playwright/test';
import { dictionary, LANGUAGES } from '../../tools/texts.mjs';
import { look, type Sight } from './sight';

/** As long as can be: after half a minute a loader that the app has forgotten closes by itself. */
const PATIENCE = 25_000;
const START_PATIENCE = 90_000;

const dictionaries = LANGUAGES.map((language) => dictionary(language));
/** The player's end page says them in capitals, and they are names of the app's texts too. */
const OF_THE_PLAYER = ['TIME', 'SCORE'];
const TEXTS = new Set([...dictionaries.flatMap((texts) => Object.values(texts)), ...OF_THE_PLAYER]);
const KEYS = new Set(Object.keys(dictionaries[0]).filter((key) => !TEXTS.has(key) && key === key.toUpperCase()));
const LEAK = /\b(undefined|null|NaN|Invalid Date)\b|%s|{{|\[object |^[A-Z]+(_[A-Z\d]+)+$/;

const isRaw = (text: string) =>
  LEAK.test(text) || KEYS.has(text) || text.split(/\W+/).some((word) => word.includes('_') && KEYS.has(word));

export const isClosed = ({ notice }: Sight) => dictionaries.some((each) => notice === each['APP_CLOSED']);

export const asksToLeave = ({ texts }: Sight) => dictionaries.some((each) => texts.includes(each['BACK_TO_EXIT']));

/** For `catch`: the app may load or leave a page by itself at any moment, and then what was asked of the old one fails. */
export function overtaken(error: Error): undefined {
  if (/context was destroyed|ERR_ABORTED|interrupted by another navigation|Not attached/.test(error.message)) return;
  throw error;
}

/** Looks at the app, and throws when it has a fault. */
export class Watch {
  private readonly errors: string[] = [];

  constructor(private readonly page: Page) {
    page.on('pageerror', (error) => this.errors.push(error.stack || String(error)));
    // What reaches Angular's error handler goes no further than the console.
    page.on('console', (message) => {
      if (message.type() === 'error' && message.text().startsWith('ERROR ')) this.errors.push(message.text());
    });
  }

  /** What is there as soon as the app has started, finished or not. */
  glance(): Promise<Sight> {
    const hasStarted = (sight: Sight) => sight.screen !== 'no page' || sight.notice;
    return this.until((sight) => (hasStarted(sight) ? undefined : 'there is no page'), START_PATIENCE);
  }

  /** What is there when the app has come to rest. */
  async rest(): Promise<Sight> {
    await this.glance();
    let before = '';
    const sight = await this.until((now) => {
      const isSame = outline(now) === before;
      before = outline(now);
      return complaintAbout(now) ?? (isSame ? undefined : 'the screen keeps changing');
    }, PATIENCE);
    const raw = sight.texts.find(isRaw);
    if (raw) throw new Error(`A text is not for users: "${raw}"`);
    return sight;
  }

  private async until(complaintOf: (sight: Sight) => string | undefined, timeout: number): Promise<Sight> {
    let sight: Sight | undefined;
    let complaint: string | undefined = 'the page does not answer';
    const complain = async () => {
      sight = await this.page.evaluate(look).catch(overtaken);
      return (complaint = sight ? complaintOf(sight) : 'the page keeps loading anew');
    };
    await expect
      .poll(complain, { timeout, intervals: [80] })
      .toBeUndefined()
      .catch((cause) => {
        const errors = this.errors.splice(0).map((error) => `\n${error}`);
        throw new Error(`On ${sight?.address}, ${complaint}${errors.join('')}`, { cause });
      });
    if (this.errors.length) throw new Error(`Nobody has caught this:\n${this.errors.splice(0).join('\n')}`);
    return sight!;
  }
}

const outline = ({ address, screen, popup, controls }: Sight) => [address, screen, popup, controls.length].join();

function complaintAbout(sight: Sight): string | undefined {
  if (sight.notice) return isClosed(sight) ? undefined : `a notice stays: ${sight.notice}`;
  if (sight.loaders.length) return `a loader stays: ${sight.loaders[0]}`;
  if (sight.isMoving) return 'a page or popup does not arrive';
  if (sight.isBlank) return 'the page is blank';
  return sight.takesTaps ? undefined : 'nothing can be tapped';
}
