import { Pipe, type PipeTransform } from '@angular/core';
import { TranslatePipe as AnyKeyPipe } from '@ngx-translate/core';
import type { TextKey } from '@src/texts';

/** The text of a key in the current language. A key that doesn't exist doesn't compile. */
@Pipe({ name: 'translate', pure: false })
export class TranslatePipe extends AnyKeyPipe implements PipeTransform {
  override transform(key: TextKey | undefined, fields?: Record<string, unknown>): string {
    return super.transform(key, fields) ?? '';
  }
}
