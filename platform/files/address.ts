/** Where the addresses begin under which the service worker serves the device's files. */
export const FILE_ADDRESS = '/_app_file_';

/** The path that an address names. Browsers leave a "%" that stands for itself as it is, and escape what is beside it. */
export const pathInAddress = (address: string): string =>
  address.replace(/(%[\da-f]{2})+/gi, (escaped) => {
    try {
      return decodeURIComponent(escaped);
    } catch {
      return escaped;
    }
  });
