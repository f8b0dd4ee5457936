/*
 * Checks the event bus, the classes that plugins derive with `extend`, and the counters of the
 * global context. The bus tests each make a bus of their own, whereas the counter lives in the
 * shared context and builds on its previous value.
 */
import { describe, expect, it, vi } from 'vitest';
import { Class, create } from './class';
import { Bus } from './event-bus';
import { GlobalContext } from './global-context';

describe('the event bus', () => {
  it('calls all who listened when the dispatch began, whatever one of them does', () => {
    const logged = vi.spyOn(console, 'error').mockReturnValue();
    const bus = new Bus();
    const heard: string[] = [];
    // `stopSecond` is declared further down, which works because this body waits for the dispatch.
    // Adding and removing put a new array in place, so the running loop goes on over the old one:
    // "second" is still called and "late" isn't.
    bus.on('nextClick', () => {
      stopSecond();
      bus.on('nextClick', () => heard.push('late'));
      throw new Error('broken');
    });
    const stopSecond = bus.on('nextClick', () => heard.push('second'));
    bus.dispatch('nextClick');
    expect(heard).toEqual(['second']);
    expect(logged).toHaveBeenCalledOnce();
    logged.mockRestore();
  });

  it('tells listeners apart by their scope', () => {
    const bus = new Bus();
    const [first, second] = [{ count: 0 }, { count: 0 }];
    function count(this: typeof first) {
      this.count++;
    }
    // Three registrations of one function: removing it with `first` leaves two, hence the counts 0
    // and 2. A single removal with `second` then drops both.
    for (const scope of [first, second, second]) bus.addEventListener('nextClick', count, scope);
    bus.removeEventListener('nextClick', count, first);
    bus.dispatch('nextClick');
    expect([first.count, second.count]).toEqual([0, 2]);
    bus.removeEventListener('nextClick', count, second);
    expect(bus.hasEventListener('nextClick')).toBe(false);
  });
});

it('a class from outside starts once, over the fields and methods of ours', () => {
  class Ours extends Class {
    kind = 'ours';
    steps: string[] = [];
    override init(name: string) {
      this.steps.push(`${this.kind} ${name}`);
    }
  }
  type Outside = Ours & { _super(name: string): void };
  const step = (text: string) => ({
    kind: text,
    init(this: Outside, name: string) {
      this._super(name);
      this.steps.push(text);
    },
  });
  const Grandchild = Ours.extend(step('child')).extend(step('grandchild'));
  // The innermost `init` runs first and already sees the kind "grandchild", because the
  // constructor deletes the field that would hide it. A second run of `init` would double the
  // list.
  const steps = ['grandchild x', 'child', 'grandchild'];
  expect(create(Grandchild, 'x')).toMatchObject({ steps });
  expect(Reflect.construct(Grandchild, ['x'])).toMatchObject({ steps });
});

it('a counter of a lesson wraps at its maximum, and stops at 0', () => {
  const step = (increment: number) => (
    GlobalContext.setParam('n', undefined, increment, 3),
    GlobalContext.getParam('n')
  );
  // From 2, one more reaches the maximum of 3 and gives 0; taking 1 from 0 leaves 0.
  expect([1, 1, 1, -1].map(step)).toEqual([1, 2, 0, 0]);
});
