import { openBrowser } from '../browser';
import { plainText } from './plain-text';

export interface Mail {
  to: string[];
  subject: string;
  /** Markup. */
  body: string;
  /** Short texts. */
  attachments: string[];
}

/** Mail apps refuse very long addresses, and the user's own words need the room: an Indic letter takes nine signs. */
const LONGEST_ATTACHMENT = 600;

/**
 * Opens a new mail in the device's mail app. A mail address carries neither markup nor files: the body goes as plain text,
 * with the attachments below it.
 */
export function shareViaEmail({ to, subject, body, attachments }: Mail): void {
  const text = [plainText(body), ...attachments.map((each) => each.slice(0, LONGEST_ATTACHMENT))].join('\n\n--\n');
  const fields = new URLSearchParams({ subject, body: text.replace(/\r?\n/g, '\r\n') });
  const recipients = to.map((address) => encodeURIComponent(address).replace('%40', '@'));
  // Mail apps read "+" as a plus.
  openBrowser(`mailto:${recipients.join(',')}?${String(fields).replaceAll('+', '%20')}`, '_system');
}
