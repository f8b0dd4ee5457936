import { deviceUuid } from '../device';

export interface PushMessage {
  id: string | number;
  wasTapped: boolean;
  /** JSON text. */
  actionData: string;
  [field: string]: unknown;
}

/**
 * No server can send to this installation. Whatever else runs on the app's origin can hand it a message through the
 * `BroadcastChannel` of the name `PUSH_CHANNEL`.
 */
export interface PushMessaging {
  /** Stays the same for this installation. */
  getToken(): Promise<string>;
  onTokenRefresh(listener: (token: string) => void): () => void;
  /** What has no id is no message. */
  onMessage(listener: (message: PushMessage) => void): () => void;
  /** Topics joined by ",". */
  subscribe(topics: string): Promise<void>;
  unsubscribe(topics: string): Promise<void>;
}

export const PUSH_CHANNEL = 'quorvel-push';

export const pushMessaging: PushMessaging = {
  getToken: async () => `browser-${deviceUuid()}`,
  onTokenRefresh: () => () => undefined,
  onMessage(listener) {
    const channel = new BroadcastChannel(PUSH_CHANNEL);
    channel.onmessage = ({ data }) => {
      if (['string', 'number'].includes(typeof data?.id)) listener(data);
    };
    return () => channel.close();
  },
  // Topics are the sender's business, and there is none.
  subscribe: () => Promise.resolve(),
  unsubscribe: () => Promise.resolve(),
};
