import { fileAddress } from '@platform/files';

/** The address under which a picture or file of the device can be shown; "" for none. */
export const convertFileSrc = (img?: string | null): string => (img ? fileAddress(img) : '');

/** The picture of a content or course; the app's own when it has none. */
export const getContentImg = ({ courseLogoUrl, appIcon }: { courseLogoUrl?: string; appIcon?: string }): string =>
  fileAddress(courseLogoUrl || appIcon || 'assets/imgs/ic_launcher.png');
