import { Pipe, type PipeTransform } from '@angular/core';

/** In Assamese, Bengali and Odia these belong to the number, without a blank. */
const COUNTING_WORD = /^(টি|টা|ଟି|ଟା)(?=\s)/;

/** A number before the words that say what is counted. */
@Pipe({ name: 'counted' })
export class CountedPipe implements PipeTransform {
  transform(count: number, words = ''): string {
    return `${count}${COUNTING_WORD.test(words) ? '' : ' '}${words}`;
  }
}
