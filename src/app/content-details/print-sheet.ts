import { downloadFile } from '@platform/file-transfer';
import { files } from '@platform/files';
import { printer } from '@platform/printing';
import { type ContentLike, ContentUtil } from '@src/util/content-util';

/** Prints the sheet that comes with a lesson, from its folder or from the web. Rejects when there is none to print. */
export async function printSheet(content: ContentLike): Promise<void> {
  const sheet = ContentUtil.resolvePDFPreview(content);
  if (!sheet) throw new Error('The lesson has no sheet to print.');
  const path = sheet.availableLocally ? sheet.url : await fetchSheet(sheet.url);
  if (!(await printer.canPrintItem(path))) throw new Error('Could not print item');
  await printer.print(path);
}

async function fetchSheet(url: string): Promise<string> {
  // The address comes from outside: it may give the file a plain name, and no place.
  const name = /\/(\w[\w.-]{0,99}\.pdf)$/i.exec(new URL(url).pathname)?.[1] ?? 'sheet.pdf';
  return (await downloadFile(url, files.externalCacheDirectory + name)).nativeURL;
}
