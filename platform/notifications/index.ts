import { openPreferences } from '../preferences';
import { TAPPED } from './tapped';

export interface LocalNotification {
  id: number;
  title: string;
  text: string;
  /** Milliseconds since the epoch. */
  at: number;
  /** Repeats after this many milliseconds. */
  every?: number;
  data?: Record<string, unknown>;
}

/**
 * Notifications that the app plans for itself. The plan outlives the app, but a browser shows them only while the app
 * runs: what falls due in between isn't shown later.
 */
export interface LocalNotifications {
  /** {action "click"} when a tap on a notification opened the app. */
  launchDetails(): Promise<{ action: string } | undefined>;
  /** Replaces those of the same ids. */
  schedule(notifications: LocalNotification[]): Promise<void>;
  /** In the order in which they were scheduled. */
  scheduledIds(): Promise<number[]>;
  cancelAll(): Promise<void>;
}

/** Timers don't count while a device sleeps, so the clock is looked at again after this time at the latest. */
const LONGEST_WAIT = 60_000;

let plan: LocalNotification[] = [];
let reading: Promise<void> | undefined;
let timer: ReturnType<typeof setTimeout> | undefined;

export const localNotifications: LocalNotifications = {
  async launchDetails() {
    await planRead();
    const [start] = performance.getEntriesByType('navigation');
    return start && new URL(start.name).searchParams.has(TAPPED) ? { action: 'click' } : undefined;
  },
  async schedule(notifications) {
    await planRead();
    askForPermission();
    const ids = new Set(notifications.map(({ id }) => id));
    await change([...plan.filter(({ id }) => !ids.has(id)), ...notifications]);
  },
  async scheduledIds() {
    await planRead();
    return plan.map(({ id }) => id);
  },
  async cancelAll() {
    await planRead();
    await change([]);
  },
};

const store = () => openPreferences('notifications');

function planRead(): Promise<void> {
  reading ??= store()
    .getString('plan', '[]')
    .then((text) => {
      plan = upcoming(JSON.parse(text));
      wait();
    })
    .catch((error) => {
      // The next call tries again.
      reading = undefined;
      throw error;
    });
  return reading;
}

function change(next: LocalNotification[]): Promise<void> {
  plan = next;
  wait();
  return store().putString('plan', JSON.stringify(plan));
}

function wait(): void {
  clearTimeout(timer);
  if (!plan.length) return;
  const next = Math.min(...plan.map(({ at }) => at)) - Date.now();
  timer = setTimeout(showDue, Math.min(Math.max(next, 0), LONGEST_WAIT));
}

function showDue(): void {
  const due = plan.filter(({ at }) => at <= Date.now());
  if (!due.length) return wait();
  for (const notification of due)
    show(notification).catch((error) => console.error('A notification was not shown.', error));
  void change(upcoming(plan));
}

/** What is still to come: the next time of those that repeat, and the others that lie ahead. */
function upcoming(notifications: LocalNotification[]): LocalNotification[] {
  const now = Date.now();
  return notifications.flatMap((notification) => {
    const { at, every } = notification;
    if (at > now) return notification;
    return every ? { ...notification, at: at + every * (Math.floor((now - at) / every) + 1) } : [];
  });
}

async function show({ id, title, text, data }: LocalNotification): Promise<void> {
  if (!('Notification' in window) || Notification.permission !== 'granted') return;
  const options = { body: text, data, tag: String(id) };
  const worker = await navigator.serviceWorker?.getRegistration();
  // Phones' browsers show a notification only through the service worker.
  if (worker) await worker.showNotification(title, options);
  else new Notification(title, options);
}

/** Asks only right after a tap: out of the blue the question would be refused, by the user or by the browser. */
function askForPermission(): void {
  if (!('Notification' in window) || Notification.permission !== 'default') return;
  if (navigator.userActivation?.isActive) void Notification.requestPermission();
}
