import { Pipe, type PipeTransform } from '@angular/core';
import { fileSizeText } from '@src/util/file-size';

@Pipe({ name: 'fileSize' })
export class FileSizePipe implements PipeTransform {
  /** A number of bytes as a text with its unit. */
  transform(size: unknown, roundOf = 2): string {
    return fileSizeText(size, roundOf);
  }
}
