export { ContainerNode } from './container';
export { Director } from './director';
export { getEase } from './easing';
export { getDirection, getTransitionEffect, type TransitionEffect } from './effects';
export {
  circle,
  ellipse,
  lines,
  middleOf,
  polygon,
  rect,
  roundRect,
  type Figure,
  type Point,
  type Rect,
} from './figures';
export { isPointerType, POINTER_TYPES, SceneNode, type PointerType, type ScenePointerEvent, type Shadow } from './node';
export { PageElementNode } from './page-element';
export { openPicture } from './photo';
export { areaOf, isPicture, PictureNode, type Picture } from './picture';
export { Scene } from './scene';
export { ShapeNode, type Paint } from './shape';
export { SpriteNode, type SpriteSheet } from './sprite';
export { spacingOf, TextNode, type TextStyle } from './text';
export { Ticker } from './ticker';
export { stopTween, tween, type TweenOptions, type TweenStep } from './tween';
