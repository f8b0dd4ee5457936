import { addStyles } from '../../../player/view';
import { Plugin } from '../../../player/plugin';
import css from './pelma.css?inline';

/** The Exit button, which the menu and the older end page place. */
export default class ExitButton extends Plugin {
  override initialize(): void {
    addStyles(css);
  }
}
