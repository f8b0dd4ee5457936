import { openPreferences } from '../preferences';
import { TAPPED } from './tapped';
import { nextTime, type Trigger } from './trigger';

export type { Trigger };

export interface LocalNotification {
  id: number;
  title: string;
  text: string;
  /** Resources of the app, such as "res://icon". */
  icon?: string;
  smallIcon?: string;
  trigger: Trigger;
}

/** With the next time, in milliseconds since the epoch. */
type Planned = LocalNotification & { at: number };

/**
 * Notifications that the app plans for itself. The plan outlives the app, but a browser shows them only while the app
 * runs: what falls due in between is shown at the next start, once.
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

const RESOURCES: Record<string, string> = { 'res://icon': '/assets/imgs/ic_launcher.png' };

let plan: Planned[] = [];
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
    await change([...plan.filter(({ id }) => !ids.has(id)), ...notifications.flatMap(withFirstTime)]);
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
      plan = JSON.parse(text);
      // At once: a start plans anew, which would drop what was missed.
      showDue();
    })
    .catch((error) => {
      // The next call tries again.
      reading = undefined;
      throw error;
    });
  return reading;
}

function change(next: Planned[]): Promise<void> {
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
  const upcoming = plan.flatMap((each) => (due.includes(each) ? withNextTime(each) : each));
  change(upcoming).catch((error) => console.error('The plan of notifications was not stored.', error));
}

function withFirstTime(notification: LocalNotification): Planned[] {
  const isAtOnce = !Object.keys(notification.trigger).length;
  return isAtOnce ? [{ ...notification, at: Date.now() }] : withNextTime(notification);
}

/** Empty for one that comes no more. */
function withNextTime(notification: LocalNotification): Planned[] {
  // A plan that an earlier version has stored has no trigger.
  const at = nextTime(notification.trigger ?? {}, Date.now());
  return at ? [{ ...notification, at }] : [];
}

async function show({ id, title, text, icon = '' }: LocalNotification): Promise<void> {
  if (!('Notification' in window) || Notification.permission !== 'granted') return;
  const options = { body: text, icon: RESOURCES[icon], tag: String(id) };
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
