/*
 * Turns a text into one span per word and lights the words in turn from a list of start times.
 * `play` follows either the position of a sound or the clock, and both feed `advanceTo`, which
 * picks the word to light. They share `_position`, the two playing flags and `_audioInstance`;
 * `cleanUp` resets these when a reading ends. A paused reading goes on through `resume`, which
 * keeps its position.
 */
import type { Action } from '../actions/action';
import { numberOf, textOf } from '../document/attributes';
import { markupOf } from '../markup';
import { AudioManager, type SoundRecord } from '../media/audio-manager';
import { spacingOf, Ticker, type PageElementNode } from '../scene';
import { HTMLPlugin, uniqueId } from './element';
import { placeOnPage, wireMarkup } from './page-nodes';
import { fontSizeOf, shareBefore, wordsOf, type TextRecord } from './text';

interface HighlightTextRecord extends TextRecord {
  /** When each word begins, in milliseconds, parted by commas. */
  timings?: string | number[];
  audio?: string;
  highlight?: string;
}

/** Without a sound, the last word is lit this long. */
const LAST_WORD_MS = 500;

const TAG = /<(\/?)[a-z](?:"[^"]*"|'[^']*'|[^'"<>])*>/gi;
/** A tag belongs to its word, with all spaces in it. Between two spaces lies an empty piece. */
const PIECE = new RegExp(`(?:${TAG.source}|[^ ])+|(?<=^| )(?= |$)`, 'gi');
/** Signs of tags that each word repeats. No real text has more. */
const MOST_REPEATED = 500;
const IS_EMPTY = /^<(br|hr|img|wbr)\b|\/>$/i;

/** The words of a text and what is between them. A tag around several words stands around each. */
function piecesOf(text: string): string[] {
  // The tags still open, outermost first. They carry over from piece to piece, so the pieces must
  // be handled in order.
  const open: string[] = [];
  return [...text.matchAll(PIECE)].map(([piece]) => {
    // Read before the loop, since tags that this piece opens already stand in it. `<b>one two</b>`
    // gives `<b>one` and `<b>two</b>`. Blank pieces get no tags, so `spanFor` can still recognise
    // an empty piece or a line break.
    const around = piece.trim() && open.join('');
    for (const [tag, isEnd] of piece.matchAll(TAG)) {
      // A tag that would pass the limit is kept as an empty entry, so that its end tag removes
      // that entry and not an outer one. With 495 characters open, a tag of 10 makes 505 and is
      // left out.
      if (isEnd) open.pop();
      else if (!IS_EMPTY.test(tag)) open.push(open.join('').length + tag.length > MOST_REPEATED ? '' : tag);
    }
    return around + piece;
  });
}

/** A text whose words light up one after another, with a voice or by the clock. */
export class HighlightTextPlugin extends HTMLPlugin<HighlightTextRecord, PageElementNode> {
  override _type = 'htext';
  readonly _wordClass = 'pc-ht-word';
  /**
   * The time at an index belongs to the word at the same index in `words`.
   */
  _timings: number[] = [];
  _isPlaying = false;
  _isPaused = false;
  /**
   * `previous` is where the last step ended, and `pause` is what the clock had reached when it was
   * paused.
   */
  _position = { previous: 0, current: 0, pause: 0 };
  /** When the clock was last started. */
  _time = 0;
  /**
   * Set only while a voice is followed. Its presence decides how `pause` and `resume` work.
   */
  _audioInstance?: SoundRecord;
  private readonly words: HTMLElement[] = [];
  private stopTicking?: () => void;

  override initPlugin(data: HighlightTextRecord): void {
    // Settled before the spans are made, because the id of each word contains it.
    data.id ||= uniqueId('plugin');
    const text = wordsOf(this);
    const block = (this._div = Object.assign(document.createElement('div'), { dir: 'auto' }));
    Object.assign(block.style, this.styleOf(data, text));
    // Spaces around a line break make it a piece of its own: `a\nb` becomes `a`, the break and
    // `b`.
    for (const piece of piecesOf(text.replace(/\r\n|\r|\n/g, ' \n '))) block.append(this.spanFor(piece), ' ');
    this._self = placeOnPage(block, data.id, this.relativeDims(), this._parent);
    const timings = textOf(data.timings).trim();
    // An entry that yields NaN keeps its place, so later times still match their words. It fails
    // each comparison in `advanceTo` and lights nothing.
    if (timings) this._timings = timings.split(',').map((time) => Math.round(numberOf(time, NaN)));
    this._stage.onLeave(() => this.stopTicking?.());
  }

  override play(action: Action = {}): void {
    if (!this._timings.length) return console.info('No timing data to play highlight text:', this._id);
    if (this._isPaused) return this.resume(action);
    // The state is reset before the callback runs, so a reading that the callback starts is not
    // wiped afterwards.
    const done = () => {
      this.cleanUp();
      action.cb?.({ status: 'success' });
    };
    // A sound named by the action is kept in the record, where `pause`, `stop` and later plays
    // find it.
    this._data.audio = textOf(action['audio']) || this._data.audio;
    if (this._data.audio) this.followVoice(action, done);
    else this.followClock(done);
  }

  override pause(action: Action = {}): void {
    if (!this._timings.length) return console.info('No timing data:', this._id);
    if (!this._isPlaying) return console.info('highlight is not playing to pause:', this._id);
    this._isPaused = true;
    if (this._audioInstance) AudioManager.pause(this.forSound(action), this._audioInstance);
    else this._position.pause = this._position.current;
  }

  /** A toggle that resumes leaves the completion to the action that began the reading. */
  override togglePlay(action: Action = {}): void {
    if (!this._isPlaying || this._isPaused) return this.play(action);
    this.pause(action);
    action.cb?.({ status: 'success' });
  }

  override stop(action: Action = {}): void {
    if (!this._timings.length) return console.info('No timing data:', this._id);
    if (this._data.audio) AudioManager.stop(this.forSound(action));
    this.cleanUp();
  }

  private styleOf(data: HighlightTextRecord, text: string): Partial<CSSStyleDeclaration> {
    const family = textOf(data.font);
    // A font with a digit in it is taken to bring its own size, as in `20px Arial`. A bare family
    // such as `Arial` gets one in front.
    const font = /\d/.test(family) ? family : `${fontSizeOf(this, '1.2em')} ${family}`;
    const shadow = [numberOf(data.offsetX, 0), numberOf(data.offsetY, 0), numberOf(data.blur, 1)];
    return {
      // These hold when the font as a whole cannot be read.
      fontSize: fontSizeOf(this, '1.2em'),
      fontFamily: family,
      font: `${textOf(data.weight)} ${font}`,
      lineHeight: textOf(data.lineHeight) || `${spacingOf(text)}em`,
      outline: textOf(data.outline ?? 0),
      textAlign: data.align || 'left',
      alignContent: ['start', 'center', 'end'][(shareBefore(data.valign) ?? 0) * 2],
      color: data.color || 'black',
      textShadow: `${shadow.join('px ')}px ${data.shadow || '#ccc'}`,
    };
  }

  /** Only real words are counted. */
  private spanFor(piece: string): HTMLElement {
    const span = Object.assign(document.createElement('span'), { className: this._wordClass });
    if (!piece) span.append('\u00a0');
    else if (piece === '\n') span.append(document.createElement('br'));
    else {
      span.id = `${this._stage._data.id}-text-${this._data.id}-word-${this.words.length}`;
      span.append(/[<&]/.test(piece) ? markupOf(piece) : piece);
      wireMarkup(span);
      this.words.push(span);
    }
    return span;
  }

  private forSound({ disableTelemetry }: Action): Action {
    return { asset: this._data.audio, stageId: this._stage._data.id, disableTelemetry };
  }

  private followVoice(action: Action, done: () => void): void {
    const record = AudioManager.play({ ...this.forSound(action), cb: done });
    this._audioInstance = record;
    this.follow(() => {
      // Others can stop the sound too.
      if (record.object?.playState === 'playing') this.advanceTo(Math.round(record.object.position));
      else this.cleanUp();
    });
  }

  private followClock(done: () => void): void {
    // Playing again in the middle of a reading starts from zero, as the old ticks and position are
    // dropped first.
    this.cleanUp();
    this._time = performance.now();
    // Times of 0, 400 and 900 end at 1400. NaN is filtered out, or the maximum would be NaN and
    // the reading would never finish.
    const end = Math.max(0, ...this._timings.filter(Number.isFinite)) + LAST_WORD_MS;
    this.follow((now) => {
      if (this._position.previous > end) done();
      else this.advanceTo(now - this._time + this._position.pause);
    });
  }

  private follow(step: (now: number) => void): void {
    this._isPlaying = true;
    this.stopTicking?.();
    // A paused clock skips its steps. A voice is checked even in a pause, so that its end is
    // noticed.
    this.stopTicking = Ticker.onTick((now) => (this._audioInstance || !this._isPaused) && step(now));
  }

  /**
   * Paused at 700, the clock starts anew and `pause` adds the 700: a step 40 ms later stands at
   * 740.
   */
  private resume(action: Action): void {
    this._isPaused = false;
    if (this._audioInstance) AudioManager.play(this.forSound(action), this._audioInstance);
    else this._time = performance.now();
  }

  private advanceTo(current: number): void {
    // The window includes its start but not its end, so successive steps don't count a time twice.
    // With times 0, 400 and 900, a step from 380 to 410 finds 400 and lights the second word. If a
    // slow step passes several times, the last in the list wins.
    const reached = this._timings.findLast((time) => this._position.previous <= time && time < current);
    Object.assign(this._position, { current, previous: current });
    if (reached === undefined) return;
    this.dimAllWords();
    const word = this.words.at(this._timings.indexOf(reached));
    if (word) word.style.backgroundColor = this._data.highlight || '#DDDDDD';
  }

  private dimAllWords(): void {
    for (const word of document.querySelectorAll<HTMLElement>(`.${this._wordClass}`)) word.style.backgroundColor = '';
  }

  /**
   * Leaves the sound itself alone; `stop` ends that beforehand. It also does no harm when nothing
   * is being read.
   */
  private cleanUp(): void {
    this.stopTicking?.();
    this.dimAllWords();
    this._isPlaying = this._isPaused = false;
    this._audioInstance = undefined;
    this._time = 0;
    this._position = { previous: 0, current: 0, pause: 0 };
  }
}
