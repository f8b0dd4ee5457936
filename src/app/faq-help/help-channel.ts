/** What the pages of the help post to the app's own window. */
export interface HelpMessage {
  action: 'yes-clicked' | 'no-clicked' | 'initiate-email-clicked';
  /** Of the question, from 0. */
  position?: number;
  value: object;
  initiateEmailBody?: string;
}

export function postHelpMessage(message: HelpMessage): void {
  window.postMessage(message, location.origin);
}

/** Answers how to stop. Frames aren't heard, not even those of our own origin: a lesson could open a mail. */
export function onHelpMessage(listener: (message: HelpMessage) => unknown): () => void {
  const hear = ({ source, data }: MessageEvent) => source === window && data?.action && listener(data);
  window.addEventListener('message', hear);
  return () => window.removeEventListener('message', hear);
}
