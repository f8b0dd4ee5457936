import { useState } from 'preact/hooks';
import { iconUrl } from '../player/view';

/** A picture that may be missing or broken; one of the page's own then stands in. */
export function Picture({ src, fallback }: { src?: string; fallback: string }) {
  const [broken, setBroken] = useState<string>();
  return <img src={src && src !== broken ? src : iconUrl(fallback)} alt="" onError={() => setBroken(src)} />;
}
