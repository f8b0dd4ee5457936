import { signal } from '@preact/signals';

export interface ToastOptions {
  /** Milliseconds until it goes by itself. */
  timeOut?: number | string;
  /** Milliseconds that it takes to fade. */
  hideDuration?: number | string;
  /** A button beside the message. */
  action?: { label: string; run(): void };
}

const toast = signal<(ToastOptions & { type: string; message: string; isFading?: boolean }) | undefined>(undefined);
let timer: ReturnType<typeof setTimeout> | undefined;

/** Shows a message of type "warning", "error" or "info" in the place of the one before. */
export function showToaster(type: string, message: string, options: ToastOptions = {}): void {
  if (!['warning', 'error', 'info'].includes(type)) return;
  if (toast.value?.message === message && !toast.value.isFading) return;
  const shown = { timeOut: 4000, hideDuration: 1000, ...options, type, message };
  toast.value = shown;
  clearTimeout(timer);
  timer = setTimeout(() => {
    toast.value = { ...shown, isFading: true };
    timer = setTimeout(hideToast, Number(shown.hideDuration));
  }, Number(shown.timeOut));
}

export function hideToast(): void {
  clearTimeout(timer);
  toast.value = undefined;
}

/** Hides this message, unless another has taken its place. */
export function takeBack(type: string, message: string): void {
  if (toast.value?.type === type && toast.value.message === message) hideToast();
}

/** A message as plain text: its line breaks are the only markup that counts. */
export const plainText = (message: string): string => String(message).replaceAll('<br/>', '\n');

export function Toast() {
  if (!toast.value) return null;
  const { type, message, action, isFading, hideDuration } = toast.value;
  const style = { opacity: isFading ? 0 : 1, transitionDuration: `${isFading ? hideDuration : 0}ms` };
  return (
    <div class={`pc-toast pc-toast-${type}`} role="alert" style={style}>
      <p dir="auto" onClick={hideToast}>
        {plainText(message)}
      </p>
      {action && <button onClick={action.run}>{action.label}</button>}
    </div>
  );
}
