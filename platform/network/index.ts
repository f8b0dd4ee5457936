/** "none", "wifi", "cellular" or "unknown". */
export type ConnectionType = 'none' | 'wifi' | 'cellular' | 'unknown';

export declare function connectionType(): ConnectionType;
/** Reports every change, also repeated ones; answers how to stop. No replay. */
export declare function onNetworkChange(listener: (type: 'online' | 'offline') => void): () => void;
