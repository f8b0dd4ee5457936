import { content, globalConfig, isStreamingContent } from '../../core/state';
import { isbrowserpreview, isInApp } from '../../host/page';

export interface ContentAddress {
  from: 'preview' | 'stream' | 'device';
  /** Empty when the record doesn't name one. */
  address: string;
}

/** Where the one file of the current content is read from. */
export function contentAddress(): ContentAddress {
  const { artifactUrl = '', streamingUrl = '' } = content.value;
  if (isbrowserpreview && !isInApp) return { from: 'preview', address: artifactUrl };
  if (isStreamingContent()) return { from: 'stream', address: streamingUrl };
  const { basepath } = globalConfig.value;
  // Here it is the path of a file, whose name may hold a "#" or a "%20".
  const path = artifactUrl.split('/').map(encodeURIComponent).join('/');
  return { from: 'device', address: basepath ? `${basepath}/${path}` : artifactUrl };
}
