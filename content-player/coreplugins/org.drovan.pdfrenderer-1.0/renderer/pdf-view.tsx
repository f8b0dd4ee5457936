import type { ReadonlySignal, Signal } from '@preact/signals';
import { AppLables } from '../../../core/texts';
import { iconUrl } from '../../../player/view';

export interface PdfViewProps {
  name?: string;
  state: ReadonlySignal<'loading' | 'shown' | 'failed'>;
  progress: ReadonlySignal<string>;
  total: ReadonlySignal<number>;
  /** The current page, or what the reader has typed over it. */
  pageBox: Signal<string>;
  onGo: () => void;
  /** Without it there is no download button. */
  onDownload?: () => void;
}

export function PdfView(props: PdfViewProps) {
  return (
    <>
      <div id="pdf-main-container" class="pdfViewer" />
      <div id="pdf-body-container">
        <p id="pdf-loader" role="status" hidden={props.state.value !== 'loading'}>
          {AppLables.loading} {props.progress.value}
        </p>
        {/* A screen of nothing lets the reader finish the last page before the end page covers it. */}
        <div id="pdf-contents" class="qv-pdf-container" hidden={props.state.value !== 'shown'}>
          <Header {...props} />
        </div>
      </div>
    </>
  );
}

function Header({ name, total, pageBox, onGo, onDownload }: PdfViewProps) {
  const submit = (event: Event) => {
    event.preventDefault();
    onGo();
    // Closes the keyboard.
    document.getElementById('pdf-find-text')?.blur();
  };
  return (
    <header id="pdf-meta" class="qv-pdf-header">
      {onDownload && (
        <button id="download-btn" class="pdf-download-btn" aria-label={AppLables.download} onClick={onDownload}>
          <img src={iconUrl('down-arrow.png')} alt="" />
        </button>
      )}
      <h1 class="pdf-name" dir="auto">
        {name}
      </h1>
      <form id="page-count-container" class="pdf-searchbar" noValidate onSubmit={submit}>
        <input
          id="pdf-find-text"
          class="search-input"
          type="number"
          aria-label={AppLables.page}
          enterKeyHint="go"
          min={1}
          max={total.value}
          value={pageBox.value}
          onInput={({ currentTarget }) => (pageBox.value = currentTarget.value)}
          onFocus={({ currentTarget }) => currentTarget.select()}
        />
        {/* It shows only while the box has the focus, so pressing it must not take the focus away. */}
        <button id="pdf-find" aria-label={AppLables.goToPage} onMouseDown={(event) => event.preventDefault()}>
          <img src={iconUrl('arrow-pointing-to-right.png')} alt="" />
        </button>
        <span class="search-page-number">
          / <span id="pdf-total-pages">{total.value}</span>
        </span>
      </form>
    </header>
  );
}
