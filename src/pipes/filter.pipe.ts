import { Pipe, type PipeTransform } from '@angular/core';

@Pipe({ name: 'filter' })
export class FilterPipe implements PipeTransform {
  /** The items whose name holds the search key, in capitals or not. */
  transform<T extends { name?: string }>(list: T[], searchKey?: string): T[] {
    if (!list || !searchKey) return list;
    const key = searchKey.toLowerCase();
    return list.filter(({ name }) => name?.toLowerCase().includes(key));
  }
}
