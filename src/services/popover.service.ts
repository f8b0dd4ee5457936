import {
  DOCUMENT,
  inject,
  Injectable,
  Injector,
  type InputSignalWithTransform,
  runInInjectionContext,
  type Type,
} from '@angular/core';
import type { ModalOptions, PopoverOptions } from '@ionic/angular';
import { untilSilent } from '@platform/http/silence';
import { serialQueue } from '@sdk/util/concurrency';
import { overlaysAnswered } from '@src/app/close-overlays';
import type { OwnPopover } from '@src/app/components/popups/own-popover';
import { firstValueFrom, merge, Subject } from 'rxjs';
import { LoaderService } from './loader.service';
import { NavigationService } from './navigation.service';

/* eslint-disable @typescript-eslint/no-explicit-any -- input signals are invariant: only `any` matches them all */
/** The values that a component's inputs take. */
export type InputsOf<C> = {
  [
    Name in keyof C as C[Name] extends InputSignalWithTransform<any, any> ? Name : never
  ]?: C[Name] extends InputSignalWithTransform<any, infer Value> ? Value : never;
};
/* eslint-enable @typescript-eslint/no-explicit-any */

/** What a component closes with, as its member `overlay` says; nothing after a tap beside it. */
export type ResultOf<C> = (C extends { overlay: OwnPopover<infer Result> } ? Result : never) | undefined;

/** A popover or modal that is on the screen. */
export interface Shown<Result> {
  /** Settles when it is gone, whoever has closed it. */
  readonly closed: Promise<Result>;
  /** Harmless when it is gone already. */
  dismiss(): Promise<void>;
  /** The user had turned to something else before it was ready, and has never seen it. */
  readonly isMissed?: boolean;
}

type Options<IonicOptions> = Omit<IonicOptions, 'component' | 'componentProps'>;

/** A component, or one that is still being loaded. */
type Loadable<C> = Type<C> | Promise<Type<C>>;

type Overlay = HTMLIonPopoverElement | HTMLIonModalElement;

/** As if the user had closed it at once. */
const NOT_SHOWN: Shown<undefined> = { closed: Promise.resolve(undefined), dismiss: async () => undefined };

const popoverProgram = () => import('@ionic/angular/popover-controller');

/**
 * Opens components as popovers and modals, with inputs and results that the compiler checks.
 *
 * Their program is loaded when the first one opens. On a slow line a loader covers the screen meanwhile, and what the user
 * has turned away from is never shown: she has gone to another page, or has tapped on something else.
 */
@Injectable({ providedIn: 'root' })
export class PopoverService {
  private readonly document = inject(DOCUMENT);
  private readonly injector = inject(Injector);
  private readonly loaders = inject(LoaderService);
  private readonly navigation = inject(NavigationService);
  private readonly newer$ = new Subject<void>();
  private readonly inTurn = serialQueue();

  /** Answers what the popover has closed with. Without a `cssClass` it is the app's standard sheet. */
  async openPopover<C>(
    component: Loadable<C>,
    inputs: InputsOf<C>,
    options?: Options<PopoverOptions>,
  ): Promise<ResultOf<C>> {
    return (await this.showPopover(component, inputs, options)).closed;
  }

  /** Settles as soon as the popover is shown: for an opener that goes on meanwhile, or closes it itself. */
  async showPopover<C>(
    component: Loadable<C>,
    inputs: InputsOf<C>,
    options?: Options<PopoverOptions>,
  ): Promise<Shown<ResultOf<C>>> {
    return this.present(async () => {
      const [type, { PopoverController }] = await untilSilent(Promise.all([component, popoverProgram()]));
      const popovers = runInInjectionContext(this.injector, () => new PopoverController());
      return popovers.create({ component: type, componentProps: inputs, cssClass: 'qv-popover', ...options });
    });
  }

  /** Loads the program of popovers without a loader. Wait for it before you show one that no tap of the user has asked for. */
  async prepare(): Promise<void> {
    await untilSilent(popoverProgram());
  }

  /**
   * For what no tap of the user has asked for: `open` is called when she has answered what is open, and one after the other.
   * It settles when its popup is shown. One that she has missed is opened again.
   */
  openUnasked<T extends Shown<unknown> | undefined>(open: () => Promise<T>): Promise<T> {
    return this.inTurn(async () => {
      await this.prepare();
      let shown: T;
      do {
        await overlaysAnswered(this.document);
        shown = await open();
      } while (shown?.isMissed);
      return shown;
    });
  }

  /** Settles as soon as the modal is shown. */
  async showModal<C>(
    component: Loadable<C>,
    inputs: InputsOf<C>,
    options?: Options<ModalOptions>,
  ): Promise<Shown<ResultOf<C>>> {
    return this.present(async () => {
      const program = Promise.all([component, import('@ionic/angular/modal-controller')]);
      const [type, { ModalController }] = await untilSilent(program);
      const modals = runInInjectionContext(this.injector, () => new ModalController());
      return modals.create({ component: type, componentProps: inputs, ...options });
    });
  }

  /** Shows nothing if the user turns away before it is ready, also in the last moment. */
  private async present<Result>(create: () => Promise<Overlay>): Promise<Shown<Result | undefined>> {
    this.newer$.next();
    let isWanted = true;
    const turningAway = firstValueFrom(merge(this.newer$, this.navigation.leaving$)).then(
      () => void (isWanted = false),
    );
    const creating = create();
    const overlay = await this.loaders.untilBack(Promise.race([creating, turningAway]));
    if (overlay && isWanted) return show(overlay);
    creating.then((late) => late.remove()).catch(() => undefined);
    return { ...NOT_SHOWN, isMissed: !isWanted };
  }
}

async function show<Result>(overlay: Overlay): Promise<Shown<Result>> {
  // Asked before it is shown: it may close itself while it still rises.
  const closed = overlay.onDidDismiss().then(({ data }) => data as Result);
  await overlay.present().catch((error) => {
    // Whoever closes all popups would wait for its end, which never comes.
    overlay.remove();
    throw error;
  });
  nameDialog(overlay);
  return { closed, dismiss: async () => void (await overlay.dismiss()) };
}

/** Screen readers announce a dialog by its name: its heading, or else its first line. */
function nameDialog(overlay: HTMLElement): void {
  // A modal has its dialog inside; a popover has no role of its own.
  const dialog = overlay.shadowRoot?.querySelector('[role="dialog"]') ?? overlay;
  const { innerText } = overlay.querySelector<HTMLElement>('h1, h2, h3, h4, h5, h6') ?? overlay;
  dialog.setAttribute('role', 'dialog');
  dialog.setAttribute('aria-label', innerText.trim().split('\n')[0]);
}
