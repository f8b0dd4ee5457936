/*
 * Keeps the listeners of a window and passes on to them what a subclass learns: any number of page
 * addresses through `reportLoadStart`, then the end through `reportExit`, which also drops them
 * all.
 */
import type { BrowserWindow } from './types';

/** What all windows of the app have in common: who listens, and that an exit is reported once. */
export abstract class WatchedWindow implements BrowserWindow {
  private readonly loadListeners = new Set<(url: string) => void>();
  private readonly exitListeners = new Set<() => void>();

  onLoadStart(listener: (url: string) => void): () => void {
    this.loadListeners.add(listener);
    return () => this.loadListeners.delete(listener);
  }

  tellsOf(origin: string): boolean {
    return origin === location.origin;
  }

  onExit(listener: () => void): () => void {
    this.exitListeners.add(listener);
    return () => this.exitListeners.delete(listener);
  }

  abstract navigate(url: string): void;
  abstract close(): void;

  protected reportLoadStart(url: string): void {
    // Goes through a copy, so a listener added during the report waits for the next address.
    for (const listener of [...this.loadListeners]) listener(url);
  }

  protected reportExit(): void {
    // Copied and cleared before the calls, so a listener that causes another exit report isn't
    // called again.
    const listeners = [...this.exitListeners];
    this.loadListeners.clear();
    this.exitListeners.clear();
    for (const listener of listeners) listener();
  }
}
