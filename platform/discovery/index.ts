export interface DiscoveredServer {
  actionType: 'connected' | 'disconnected';
  ip: string;
}
/** Reports content servers on the local network; answers how to stop. */
export declare function startDiscovery(listener: (server: DiscoveredServer) => void): () => void;
