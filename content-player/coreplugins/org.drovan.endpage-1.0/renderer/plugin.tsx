import { signal } from '@preact/signals';
import { EventBus } from '../../../core/event-bus';
import { content, pageId } from '../../../core/state';
import { BaseEndepage } from '../../../player/base-endpage';
import { addStyles, mountView } from '../../../player/view';
import { Congratulations } from './congratulations';
import css from './congratulations.css?inline';
import { Ending } from './ending';

/** The older end page: credits, a rating with a comment, and related content. */
export default class OlderEndPage extends BaseEndepage {
  override initialize(): void {
    const shown = signal<Ending | undefined>(undefined);
    const selectedRating = signal(0);
    let ratedId = '';
    EventBus.on('renderer:endpage:show', () => {
      // The renderer's API asks for the page once more after the launcher has.
      if (shown.value) return;
      if (ratedId !== content.value.identifier) selectedRating.value = 0;
      ratedId = content.value.identifier;
      pageId.value = 'ContentApp-Endpage';
      shown.value = new Ending(content.value, selectedRating);
      shown.value.begin();
    });
    EventBus.on('renderer:endpage:hide', () => (shown.value = undefined));
    const Shown = () => (shown.value ? <Congratulations ending={shown.value} /> : null);
    addStyles(css);
    mountView(<Shown />);
  }
}
