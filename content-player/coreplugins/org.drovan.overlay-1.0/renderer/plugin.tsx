import { effect } from '@preact/signals';
import { render } from 'preact';
import { EventBus } from '../../../core/event-bus';
import { Plugin } from '../../../player/plugin';
import { addStyles, pageElement } from '../../../player/view';
import { Overlay } from './overlay';
import { OverlayController } from './overlay-controller';
import css from './overlay.css?inline';

/** The controls over the content. They cover the game area, which each launcher sizes for its content. */
export default class OverlayPlugin extends Plugin {
  override initialize(): void {
    const controller = new OverlayController();
    const element = pageElement('overlay');
    controller.init();
    addStyles(css);
    effect(() => void (element.hidden = !controller.overlayVisible.value));
    render(
      <Overlay controller={controller} closeIcon={this.resource('renderer/assets/icons/content-close.png')} />,
      element,
    );
    EventBus.on('render:overlay:applyStyles', () => setTimeout(() => this.updateRendererStyles()));
  }

  /** Makes the overlay the largest box of 16:9 that fits the window held across, in its middle. */
  updateRendererStyles(): void {
    const [short, long] = [innerWidth, innerHeight].sort((a, b) => a - b);
    const width = Math.min(long, (short * 16) / 9);
    const height = (width * 9) / 16;
    Object.assign(pageElement('overlay').style, {
      width: `${width}px`,
      height: `${height}px`,
      left: '50%',
      top: '50%',
      marginTop: `${-height / 2}px`,
      marginLeft: `${-width / 2}px`,
    });
  }
}
