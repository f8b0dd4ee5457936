import { TAPPED } from './tapped';

/** For the service worker: a tap on a notification brings the app to the front, or opens it. */
export function openAppOnTap(worker: ServiceWorkerGlobalScope): void {
  worker.addEventListener('notificationclick', (event) => {
    event.notification.close();
    event.waitUntil(showApp(worker.clients));
  });
}

async function showApp(clients: Clients): Promise<void> {
  const [page] = await clients.matchAll({ type: 'window' });
  await (page ? page.focus() : clients.openWindow(`/?${TAPPED}`));
}
