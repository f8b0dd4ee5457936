/** Where the addresses begin under which the service worker serves the device's files. */
export const FILE_ADDRESS = '/_app_file_';
