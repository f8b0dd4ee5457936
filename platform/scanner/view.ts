export interface ScannerOptions {
  screenTitle: string;
  /** The instruction below the picture. */
  displayText: string;
  displayTextColor: string;
  /** Of the button that goes on without a code. */
  buttonText: string;
  showButton: boolean;
  isRtl: boolean;
  /** The name of the arrow, for screen readers. */
  backText: string;
}

/** The app's colours, letters and column reach it through the variables that it inherits. */
const MARKUP = `
  <style>
    dialog {
      display: flex; flex-direction: column; width: var(--app-width, 100%); max-width: none; height: 100%; max-height: none;
      padding: 0; border: 0; outline: 0; color: #333; background: #fff;
    }
    header { display: flex; align-items: center; min-height: 56px; padding-top: env(safe-area-inset-top); }
    h1 { margin: 0; font-size: 18px; font-weight: 700; }
    button { border: 0; font: inherit; cursor: pointer; }
    .back { display: grid; place-content: center; width: 56px; height: 56px; color: var(--brand); background: none; }
    .back:dir(rtl) svg { scale: -1 1; }
    .camera { position: relative; flex: 1; overflow: hidden; container-type: size; background: #000; }
    video { position: absolute; width: 100%; height: 100%; object-fit: cover; }
    .frame {
      position: absolute; inset: 0; width: 68cqmin; height: 68cqmin; margin: auto; border: 3px solid #fff;
      border-radius: 16px; box-shadow: 0 0 0 100vmax rgb(0 0 0 / 45%);
    }
    footer { padding: 20px 16px calc(20px + env(safe-area-inset-bottom)); background: #f2f2f2; text-align: center; }
    p { margin: 0; font-size: 16px; }
    .skip {
      width: 100%; min-height: 48px; margin-top: 16px; border-radius: 2px; color: #fff; background: var(--brand);
      font-size: 16px; font-weight: 700;
    }
  </style>
  <dialog aria-labelledby="title" tabindex="-1">
    <header>
      <button type="button" class="back">
        <svg viewBox="0 0 24 24" width="26" height="26" fill="none" stroke="currentColor" stroke-width="2.2"
          stroke-linecap="round" stroke-linejoin="round" aria-hidden="true"><path d="M20 12H5m6-7-7 7 7 7" /></svg>
      </button>
      <h1 id="title"></h1>
    </header>
    <div class="camera" aria-hidden="true"><video muted playsinline></video><div class="frame"></div></div>
    <footer><p></p><button type="button" class="skip"></button></footer>
  </dialog>`;

/** Draws the scanner over the whole app. `leave` is told how the user wants to leave it. */
export function showView(options: ScannerOptions, leave: (how: string) => void) {
  const host = document.body.appendChild(document.createElement('div'));
  const root = host.attachShadow({ mode: 'open' });
  root.innerHTML = MARKUP;
  const part = <Part extends HTMLElement>(selector: string) => root.querySelector<Part>(selector)!;

  part('h1').textContent = options.screenTitle;
  part('p').textContent = options.displayText;
  part('p').style.color = options.displayTextColor;
  Object.assign(part('.back'), { ariaLabel: options.backText, onclick: () => leave('cancel_nav_back') });
  Object.assign(part('.skip'), {
    textContent: options.buttonText,
    hidden: !options.showButton,
    onclick: () => leave('skip'),
  });

  const dialog = part<HTMLDialogElement>('dialog');
  dialog.dir = options.isRtl ? 'rtl' : 'ltr';
  // Android gives its back button to an open dialog, and to nobody else.
  dialog.oncancel = (event) => {
    event.preventDefault();
    leave('cancel_hw_back');
  };
  dialog.showModal();
  dialog.focus();
  return {
    video: part<HTMLVideoElement>('video'),
    frame: part('.frame'),
    remove(): void {
      // Closing gives the focus back to where it was.
      dialog.close();
      host.remove();
    },
  };
}
