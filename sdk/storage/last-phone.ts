import { files } from '@platform/files';

/** A file on each card that names the phone which has used it last. */
export const LAST_PHONE = 'last-phone.txt';

/** Nothing for a card that no phone has noted itself on. */
export const readLastPhone = (card: string): Promise<string | undefined> =>
  files.readAsText(card + LAST_PHONE).catch(() => undefined);

/** A card without room keeps its former note: then its contents are read anew at the next start, too. */
export async function noteLastPhone(card: string, deviceId: string): Promise<void> {
  if ((await readLastPhone(card)) === deviceId) return;
  await files
    .write(card + LAST_PHONE, deviceId)
    .catch((error) => console.warn('The card was not noted as used', error));
}
