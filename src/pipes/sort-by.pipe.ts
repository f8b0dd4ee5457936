import { Pipe, type PipeTransform } from '@angular/core';

@Pipe({ name: 'sortBy' })
export class SortByPipe implements PipeTransform {
  /** A sorted copy; the list itself without a property or an order. */
  transform<T>(list: T[], property?: keyof T, order?: 'asc' | 'desc' | ''): T[] {
    if (!list || !property || (order !== 'asc' && order !== 'desc')) return list;
    const sign = order === 'asc' ? 1 : -1;
    return [...list].sort((a, b) => sign * compare(a[property], b[property]));
  }
}

/** Numbers, then texts, then what is missing. */
function compare(a: unknown, b: unknown): number {
  return plainOrder(typeof a, typeof b) || plainOrder(a, b);
}

function plainOrder(a: unknown, b: unknown): number {
  if (a === b) return 0;
  return (a as string) > (b as string) ? 1 : (a as string) < (b as string) ? -1 : 0;
}
