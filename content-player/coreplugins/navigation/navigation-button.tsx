import { signal } from '@preact/signals';
import { EventBus } from '../../core/event-bus';
import type { StateWord } from '../../core/events';
import { globalConfig, lessonStageId } from '../../core/state';
import { AppLables } from '../../core/texts';
import { addStyles, iconUrl } from '../../player/view';
import { TelemetryService } from '../../telemetry/telemetry-service';
import css from './navigation.css?inline';

type Direction = 'next' | 'previous';

const NAMES = { next: 'Next', previous: 'Previous' } as const;

/** Whether the buttons stand in a document's top bar or at the sides. None show before a content has asked. */
export const navigationLayout = signal<'top' | 'default' | undefined>(undefined);

const states = { next: signal<StateWord | undefined>(undefined), previous: signal<StateWord | undefined>(undefined) };

/** Keeps a button's state. `resolve` says what it means for this button to be switched on. */
export function followNavigation(direction: Direction, resolve: () => StateWord = () => 'on'): void {
  const name = NAMES[direction];
  const set = (word: StateWord) => (states[direction].value = word === 'on' ? resolve() : word);
  addStyles(css);
  EventBus.on(`renderer:${direction}:show`, () => set('on'));
  EventBus.on(`renderer:${direction}:hide`, () => set('off'));
  EventBus.on(`overlay${name}`, ({ target }) =>
    set(target || (globalConfig.value.overlay[`show${name}`] ? 'on' : 'off')),
  );
  EventBus.on('renderer:navigation:load', ({ target }) => {
    navigationLayout.value = target?.tempName === 'navigationTop' ? 'top' : 'default';
  });
  // The arrows of a document must not stay over the film that follows it.
  EventBus.on('renderer:launcher:clean', () => (navigationLayout.value = states[direction].value = undefined));
}

function navigate(direction: Direction): void {
  TelemetryService.interact('TOUCH', direction, undefined, { stageId: lessonStageId() });
  EventBus.dispatch(`actionNavigate${NAMES[direction]}`, direction);
  EventBus.dispatch(`${direction}Click`);
}

export function NavigationButton({ direction }: { direction: Direction }) {
  const layout = navigationLayout.value;
  const state = states[direction].value;
  if (!layout || (layout === 'default' && state === 'off')) return null;
  const isDimmed = direction === 'previous' && state === 'disable';
  return (
    <button
      id={`nav-${direction}`}
      class={`pc-nav-${layout}${isDimmed ? ' pc-nav-dimmed' : ''}`}
      aria-label={AppLables[direction]}
      onClick={() => navigate(direction)}
    >
      <img src={iconUrl(layout === 'top' ? `chevron-${direction}.png` : `${direction}.png`)} alt="" />
    </button>
  );
}
