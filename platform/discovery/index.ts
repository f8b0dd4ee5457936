export interface DiscoveredServer {
  actionType: 'connected' | 'disconnected';
  /** Base address of the server. */
  ip: string;
}

/** Reports content servers on the local network; answers how to stop. A browser can't search the network: none is ever found. */
export function startDiscovery(_listener: (server: DiscoveredServer) => void): () => void {
  return () => undefined;
}
