export interface PushMessage {
  id: string | number;
  wasTapped: boolean;
  /** JSON text. */
  actionData: string;
  [field: string]: unknown;
}

export interface PushMessaging {
  getToken(): Promise<string>;
  onTokenRefresh(listener: (token: string) => void): () => void;
  onMessage(listener: (message: PushMessage) => void): () => void;
  /** Topics joined by ",". */
  subscribe(topics: string): Promise<void>;
  unsubscribe(topics: string): Promise<void>;
}
export declare const pushMessaging: PushMessaging;
