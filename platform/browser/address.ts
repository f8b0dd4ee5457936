const WEB = ['http:', 'https:'];
const OUTSIDE = [...WEB, 'mailto:', 'tel:'];

/** An address that may be shown in a window of the app; any other throws. */
export const webAddress = (url: string): string => checked(url, WEB);

/** An address that may be handed to the device, which chooses the app for it; any other throws. */
export const outsideAddress = (url: string): string => checked(url, OUTSIDE);

function checked(url: string, protocols: string[]): string {
  const address = URL.canParse(url) ? new URL(url) : undefined;
  if (!address || !protocols.includes(address.protocol)) throw new Error(`This address can't be opened: ${url}`);
  return address.href;
}
