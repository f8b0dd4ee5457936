import { isStreamingContent } from '../../core/state';
import { isbrowserpreview } from '../../host/page';
import { addressOfPath } from '../document/files';
import { DrovanRendererAPI } from '../../player/renderer-api';
import { pluginManager, resolvePluginResource } from '../../player/plugins/plugin-manager';

/** A question unit, as far as its addresses go. */
interface Unit {
  _manifest: { id: string; ver: string };
  getAssetUrl(url?: string): string | undefined;
}

type UnitClass = { prototype: object };

/** Where the plugins of a question set publish their classes. */
interface Published {
  contentrenderer: { questionUnitPlugin?: UnitClass; keyboardRenderer?: UnitClass };
  questionunitmcq?: { RendererPlugin?: UnitClass };
  keyboard?: object;
}

/** The content's folder, with the closing slash that the paths of a question unit count on. */
const baseUrl = (): string => (DrovanRendererAPI.getBaseURL() ?? '').replace(/\/*$/, '/');

/** Removes doubled slashes, but not those of the scheme. */
export function validateUrl(url?: string): string | undefined {
  if (!url) return undefined;
  const [, scheme = '', rest = url] = /^(https?:\/\/|.*?:\/\/\/)(.*)$/is.exec(url) ?? [];
  return scheme + rest.replaceAll('//', '/');
}

function getAssetUrl(url = ''): string | undefined {
  if (isbrowserpreview) return validateUrl(url);
  if (isStreamingContent()) return url ? validateUrl(baseUrl() + addressOfPath(url.slice(1))) : undefined;
  return validateUrl(baseUrl() + addressOfPath(url));
}

function getIcon(this: Unit, path: string, pluginId: string, pluginVer: string): string | undefined {
  if (isbrowserpreview) return validateUrl(this.getAssetUrl(resolvePluginResource(pluginId, pluginVer, path)));
  if (isStreamingContent() && !path) return undefined;
  const ver = pluginManager.loadedVersion(pluginId, pluginVer);
  return validateUrl(`${baseUrl()}content-plugins/${pluginId}-${ver}/${path}`);
}

function getAudioIcon(this: Unit, path: string): string | undefined {
  return getIcon.call(this, path, this._manifest.id, this._manifest.ver);
}

const METHODS = { AssetUrl: { getAssetUrl }, iconUrl: { getIcon }, AudioUrl: { getAudioIcon } };

export const getPluginInstance = <Class>(cls?: Class): Class | false => cls ?? false;

/** Replaces one group of address methods. Does nothing for a class that isn't there. */
export function setPluginUrl(cls: UnitClass | false | undefined, kind: keyof typeof METHODS): void {
  if (cls) Object.assign(cls.prototype, METHODS[kind]);
}

/** Makes the pictures and sounds of question units load both from a stream and from the device. */
export function handleAssetUrl(): void {
  const { contentrenderer, questionunitmcq, keyboard }: Published = Reflect.get(window, 'org').drovan;
  for (const kind of ['AssetUrl', 'iconUrl', 'AudioUrl'] as const)
    setPluginUrl(contentrenderer.questionUnitPlugin, kind);
  setPluginUrl(questionunitmcq?.RendererPlugin, 'AssetUrl');
  if (keyboard) setPluginUrl(contentrenderer.keyboardRenderer, 'AssetUrl');
}
