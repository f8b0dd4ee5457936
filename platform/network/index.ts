/** "2g" is any connection but Wi-Fi that is too slow to stream over. */
export type ConnectionType = 'none' | 'wifi' | '2g' | 'cellular' | 'unknown';

/** What only some browsers tell. */
interface Hints extends Navigator {
  connection?: { type?: string; effectiveType?: string; saveData?: boolean };
}

/** Only phones' browsers tell the kind; elsewhere a connection is "unknown". */
export function connectionType(): ConnectionType {
  if (!navigator.onLine) return 'none';
  const { connection } = navigator as Hints;
  // A cable costs as little as Wi-Fi, which is what callers want to know.
  if (connection?.type === 'wifi' || connection?.type === 'ethernet') return 'wifi';
  if (connection?.effectiveType?.endsWith('2g')) return '2g';
  return connection?.type === 'cellular' ? 'cellular' : 'unknown';
}

/** Whether data costs nothing. A desktop never tells its kind: that counts as Wi-Fi, unless its user wants data saved. */
export function countsAsWifi(type: ConnectionType): boolean {
  return type === 'wifi' || (type === 'unknown' && !(navigator as Hints).connection?.saveData);
}

/** Reports every change, also repeated ones; answers how to stop. No replay. */
export function onNetworkChange(listener: (type: 'online' | 'offline') => void): () => void {
  const report = (event: Event) => listener(event.type as 'online' | 'offline');
  window.addEventListener('online', report);
  window.addEventListener('offline', report);
  return () => {
    window.removeEventListener('online', report);
    window.removeEventListener('offline', report);
  };
}
