import { files } from '../files';

/** Readers look for a PDF's mark in so many bytes at its start. */
const HEAD = 1024;
const PATIENCE = 20_000;

/** Nothing tells when a printer is done with a document, so each is kept until the next. */
let last: { address: string; frame?: HTMLIFrameElement } | undefined;

export const printer = {
  /** Whether this file of the device is a PDF that can be read. */
  async canPrintItem(path: string): Promise<boolean> {
    const bytes = await files.readAsBytes(path).catch(() => new Uint8Array());
    return new TextDecoder().decode(bytes.subarray(0, HEAD)).includes('%PDF-');
  },

  /**
   * Opens the print dialog for a PDF of the device, and doesn't wait for the user. A browser that shows no PDFs, as on
   * many phones, hands the file to the app that does.
   */
  async print(path: string): Promise<void> {
    // With this type, whatever the file holds is never run as a page of the app's origin.
    const pdf = new Blob([(await files.readAsBytes(path)) as BlobPart], { type: 'application/pdf' });
    if (last) URL.revokeObjectURL(last.address);
    last?.frame?.remove();
    const address = URL.createObjectURL(pdf);
    last = { address };
    if (!navigator.pdfViewerEnabled) {
      return Object.assign(document.createElement('a'), { href: address, download: path.split('/').at(-1) }).click();
    }
    const frame = (last.frame = Object.assign(document.createElement('iframe'), { src: address, hidden: true }));
    await new Promise((resolve, reject) => {
      frame.addEventListener('load', resolve);
      setTimeout(() => reject(new Error("The browser didn't open the document.")), PATIENCE);
      document.body.append(frame);
    });
    frame.contentWindow!.print();
  },
};
