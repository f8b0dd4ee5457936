export interface Size {
  width: number;
  height: number;
}

/** What would save less isn't worth the loss of detail. */
const WORTHWHILE = 0.7;

/**
 * The pixels that are enough for a picture of this size on the whole screen, upright or lying. Nothing if it hardly has more: a
 * camera's photo takes fifty megabytes.
 */
export function pixelsSeen({ width, height }: Size): Size | undefined {
  const seen = Math.max(
    Math.min(screen.width, screen.height) / Math.min(width, height),
    Math.max(screen.width, screen.height) / Math.max(width, height),
  );
  const share = seen * devicePixelRatio;
  return share < WORTHWHILE ? { width: Math.ceil(width * share), height: Math.ceil(height * share) } : undefined;
}

/** The size of a picture, of which no pixel is opened for that. */
export async function sizeOf(file: Blob): Promise<Size> {
  const image = new Image();
  const address = URL.createObjectURL(file);
  try {
    await new Promise((onload, onerror) => Object.assign(image, { onload, onerror, src: address }));
  } finally {
    URL.revokeObjectURL(address);
  }
  return { width: image.naturalWidth, height: image.naturalHeight };
}

/** Opens a picture in so many pixels. */
export const openSmaller = (file: Blob, { width, height }: Size): Promise<ImageBitmap> =>
  createImageBitmap(file, { resizeWidth: width, resizeHeight: height, resizeQuality: 'medium' });
