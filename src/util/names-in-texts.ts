import { Injectable } from '@angular/core';
import { type InterpolationContext, TranslateDefaultParser } from '@ngx-translate/core';

/** With an Arabic letter, and not set apart by who has given it. */
const RUNS_TO_THE_LEFT = /^[^\u2068]*\p{Script=Arabic}/u;

/** Sets an Urdu name apart in the texts of other languages: what follows it there would stand before it. */
@Injectable()
export class NamesInTexts extends TranslateDefaultParser {
  protected override formatValue(value: unknown, context?: InterpolationContext): string | undefined {
    const text = super.formatValue(value, context);
    return text && document.dir !== 'rtl' && RUNS_TO_THE_LEFT.test(text) ? `\u2068${text}\u2069` : text;
  }
}
