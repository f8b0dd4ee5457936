import { webAddress } from './address';
import { WatchedWindow } from './watched-window';

/** A page that does its work out of sight, such as signing out: no browser opens a hidden window, but a frame does as well. */
export class HiddenFrame extends WatchedWindow {
  private readonly frame = document.createElement('iframe');

  constructor(url: string) {
    super();
    this.frame.hidden = true;
    this.frame.src = url;
    this.frame.addEventListener('load', () => this.reportLoad());
    document.body.append(this.frame);
  }

  navigate(url: string): void {
    this.frame.src = webAddress(url);
  }

  close(): void {
    if (!this.frame.isConnected) return;
    this.frame.remove();
    this.reportExit();
  }

  private reportLoad(): void {
    try {
      this.reportLoadStart(this.frame.contentWindow!.location.href);
    } catch {
      // A page of another origin doesn't say where it is.
    }
  }
}
