import { Pipe, type PipeTransform } from '@angular/core';

@Pipe({ name: 'csa' })
export class CSAPipe implements PipeTransform {
  /** A list as one text, separated by commas; anything else as it is. */
  transform<T>(value: T): T | string {
    return Array.isArray(value) ? value.join(', ') : value;
  }
}
