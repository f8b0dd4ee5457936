/*
 * Ties the element names of a lesson document to the classes that build them. `registerElements`
 * hands each pair to the plugin manager, and has to run before an element is invoked by name. Code
 * elsewhere relies on some of these names: layouts invoke `g` for their cells, and the placeholder
 * invokes `image` and `text`, so such a key cannot be changed in the table alone.
 */
import { AnimationManager } from '../actions/animation-manager';
import { TweenPlugin } from '../actions/tween-plugin';
import { PluginManager } from '../plugin-manager';
import { AudioPlugin } from './audio';
import { DivPlugin } from './div';
import { EmbedPlugin } from './embed';
import { GridlayoutPlugin } from './grid';
import { ContainerPlugin } from './group';
import { HighlightTextPlugin } from './highlight-text';
import { ImagePlugin } from './image';
import { PlaceHolderPlugin } from './placeholder';
import { InputPlugin } from './questions/input';
import { MCQPlugin } from './questions/mcq';
import { MTFPlugin } from './questions/mtf';
import { OptionPlugin } from './questions/option';
import { OptionsPlugin } from './questions/options';
import { ScribblePlugin } from './scribble';
import { SetPlugin } from './set';
import { HotspotPlugin, ShapePlugin } from './shape';
import { SpritePlugin } from './sprite';
import { SummaryPlugin } from './summary';
import { TextPlugin } from './text';
import { VideoPlugin } from './video';

/** By their names in a lesson document. */
const ELEMENTS = {
  audio: AudioPlugin,
  div: DivPlugin,
  embed: EmbedPlugin,
  g: ContainerPlugin,
  grid: GridlayoutPlugin,
  hotspot: HotspotPlugin,
  htext: HighlightTextPlugin,
  image: ImagePlugin,
  input: InputPlugin,
  mcq: MCQPlugin,
  mtf: MTFPlugin,
  option: OptionPlugin,
  options: OptionsPlugin,
  placeholder: PlaceHolderPlugin,
  scribble: ScribblePlugin,
  set: SetPlugin,
  shape: ShapePlugin,
  sprite: SpritePlugin,
  summary: SummaryPlugin,
  text: TextPlugin,
  video: VideoPlugin,
};

/** Registers all that a stage can hold, and the animation that moves it. */
export function registerElements(): void {
  // A new element needs just an entry in the table to be registered here.
  for (const [type, element] of Object.entries(ELEMENTS)) PluginManager.registerPlugin(type, element);
  // Goes to the manager of animations instead, so `tween` is no element name.
  AnimationManager.registerPlugin('tween', TweenPlugin);
}
