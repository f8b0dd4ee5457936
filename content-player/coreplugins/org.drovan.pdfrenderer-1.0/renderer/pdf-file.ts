import { PDFDataRangeTransport } from 'pdfjs-dist/legacy/build/pdf.mjs';
import { fetchPart, hasParts, patientFetch, untilItComes } from '../../media/patient-fetch';
import { treeOfPages } from './page-tree';
import { toBytes, toText } from './pdf-objects';

type Bytes = Uint8Array<ArrayBuffer>;

/** The library asks for parts that begin at a multiple of this. */
const PART = 65_536;
/** In a damaged file, the end of a text may be nowhere. */
const LONGEST_TEXT = 16 * PART;

/** What the library opens. */
export type Source = { range: PDFDataRangeTransport } | { data: Bytes };

export interface PdfFile {
  source: Source;
  /** The same file with a tree of its pages, if it lacks one, and the references of these pages. */
  tree?: { source: Source; pages: string[] };
}

export interface Reading {
  signal: AbortSignal;
  /** Hears how many bytes have come, and of how many when all are needed. */
  onProgress(loaded: number, total?: number): void;
  /** Hears of a part that can't be had. */
  onLost(error: unknown): void;
}

/** Reads a document in parts as they are looked at, or whole where the server has no parts. */
export async function openPdf(url: string, reading: Reading): Promise<PdfFile> {
  const { length, data } = await untilItComes(() => begin(url, reading), reading.signal);
  if (data) return { source: { data } };
  const file = new RemoteFile(url, length, reading);
  const tree = await treeOfPages((from, end) => file.text(from, end), length).catch((error) =>
    console.warn('The pages of the document are looked up one by one', error),
  );
  const source = { range: new Parts(file, reading) };
  if (!tree) return { source };
  return { source, tree: { source: { range: new Parts(file, reading, tree.update) }, pages: tree.pages } };
}

/** How long a document is, and all of it where it can't be had in parts, or isn't worth that. */
async function begin(url: string, { signal, onProgress }: Reading): Promise<{ length: number; data?: Bytes }> {
  let [loaded, length] = [0, 0];
  const onBytes = (count: number) => onProgress((loaded += count), length);
  const response = await patientFetch(url, { signal, onBytes });
  length = Number(response.headers.get('Content-Length'));
  const isWhole = !hasParts(response) || length <= 2 * PART;
  if (isWhole) return { length, data: new Uint8Array(await response.arrayBuffer()) };
  await response.body?.cancel();
  return { length };
}

class RemoteFile {
  private loaded = 0;
  /** What was read as text. The library asks for most of it again. */
  private readonly known = new Map<number, Promise<string>>();
  private lastPart: Promise<unknown> = Promise.resolve();

  constructor(
    private readonly url: string,
    readonly length: number,
    private readonly reading: Reading,
  ) {}

  read(begin: number, end: number): Promise<Bytes> {
    const text = end - begin <= PART ? this.known.get(begin) : undefined;
    return text?.then(toBytes) ?? this.ask(begin, end);
  }

  async text(from: number, end?: RegExp): Promise<string> {
    const start = from % PART;
    let text = '';
    for (let begin = from - start; begin < Math.min(from + LONGEST_TEXT, this.length); begin += PART) {
      const part = this.known.get(begin) ?? this.ask(begin, Math.min(begin + PART, this.length)).then(toText);
      this.known.set(begin, part);
      text += await part;
      const found = text.slice(start);
      const at = end ? found.search(end) : -1;
      if (at >= 0) return found.slice(0, at);
    }
    if (!end) return text.slice(start);
    throw new Error(`There is no ${end} after byte ${from}.`);
  }

  /** One part after the other, as browsers do for one address: a part that only waits for others isn't late. */
  private ask(begin: number, end: number): Promise<Bytes> {
    const { signal, onProgress } = this.reading;
    const onBytes = (count: number) => onProgress((this.loaded += count));
    const askNow = () => fetchPart(this.url, begin, end, { signal, onBytes });
    const part = this.lastPart.then(() => untilItComes(askNow, signal));
    this.lastPart = part.catch(() => undefined);
    return part;
  }
}

/** The file with something added to its end, as the library asks for it. */
class Parts extends PDFDataRangeTransport {
  constructor(
    private readonly file: RemoteFile,
    private readonly reading: Reading,
    private readonly added: Bytes = new Uint8Array(),
  ) {
    super(file.length + added.length, null);
  }

  override requestDataRange(begin: number, end: number): void {
    const { signal, onLost } = this.reading;
    this.read(begin, end).then((bytes) => signal.aborted || this.onDataRange(begin, bytes), onLost);
  }

  private async read(begin: number, end: number): Promise<Bytes> {
    const { length } = this.file;
    if (end <= length) return this.file.read(begin, end);
    const read = begin < length ? [await this.file.read(begin, length)] : [];
    const added = this.added.subarray(Math.max(0, begin - length), end - length);
    return new Uint8Array(await new Blob([...read, added]).arrayBuffer());
  }
}
