/*
 * Reads the events in an element's record, listens for each on the element, its canvas node or its
 * page element, and answers a fired one by running its actions. Pointer events send telemetry
 * first and then reach `handleActions`; other types go there directly. `handleActions` copies the
 * declared actions, ties dependent ones to their parents and gives the rest to CommandManager in
 * order. `dispatchEvent` sets off the same path from code.
 */
import { lessonStageId } from '../../core/state';
import { logErrorEvent } from '../../player/errors';
import { showToaster } from '../../player/toast';
import { pageElement, pressByKeys } from '../../player/view';
import { TelemetryService } from '../../telemetry/telemetry-service';
import { flagOf, listOf, textOf } from '../document/attributes';
import type { ElementRecord, EventRecord } from '../document/types';
import { actionsOf, eventsOf } from '../elements/declared-events';
import type { Plugin } from '../elements/element';
import { AssetManager } from '../media/asset-manager';
import { PluginManager } from '../plugin-manager';
import { isPointerType, PageElementNode, type PointerType, type SceneNode, type ScenePointerEvent } from '../scene';
import type { Action } from './action';
import { CommandManager } from './command-manager';

type Pointer = Pick<ScenePointerEvent, 'type' | 'stageX' | 'stageY'>;

/** The browser's names for the pointer events of the canvas. */
const PAGE_EVENTS = {
  click: 'click',
  dblclick: 'dblclick',
  mousedown: 'pointerdown',
  pressmove: 'pointermove',
  pressup: 'pointerup',
  mouseover: 'pointerover',
  mouseout: 'pointerout',
  rollover: 'pointerenter',
  rollout: 'pointerleave',
} as const satisfies Record<PointerType, keyof HTMLElementEventMap>;

/** Wires the events that elements declare, and turns a fired event into actions. */
class Events {
  registerEvents(element: Plugin, data: ElementRecord): void {
    try {
      // A throw ends the wiring of this element's remaining events; those wired before it stay.
      for (const event of eventsOf(data)) this.registerEvent(event, element);
    } catch (error) {
      showToaster('error', 'Event fails to register');
      console.warn('An event could not be wired', error);
    }
  }

  /** The event's condition is read now, and never again. */
  registerEvent(event: EventRecord, element: Plugin): void {
    if (textOf(event['ev-if']) && !element.conditionValue(event['ev-if'])) return;
    // Sounds are asked for at wiring, before the first event needs them.
    for (const { asset, audio } of actionsOf([event])) AssetManager.needSound(textOf(audio || asset));
    const type = textOf(event.type);
    element.events.push(type);
    if (!isPointerType(type)) return void element.on(type, () => this.handleActions(event, element));

    const node = element._self;
    if (!node) return;
    // Telemetry comes first because it reads the stage id of the moment, and an action may lead to
    // another stage.
    const listener = (pointer: Pointer) => {
      this.processMouseTelemetry(event, pointer, element);
      this.handleActions(event, element);
    };
    // Page elements need this too: `dispatchEvent` fires pointer types on the node, not on the
    // page.
    node.on(type, listener);
    const html = element._div ?? (node instanceof PageElementNode ? (node.htmlElement as HTMLElement) : undefined);
    if (html) listenOnPage(html, type, listener);
    else node.cursor = 'pointer';
  }

  /** Fires an event by name. Throws when there is no such element. */
  dispatchEvent(elementId: string, type: string, from?: Plugin): void {
    const element = PluginManager.getPluginObject<Plugin>(elementId, from);
    if (!element) throw new Error(`The lesson has no element "${elementId}".`);
    // An element without a node ignores a pointer type, without an error.
    if (!isPointerType(type)) element.dispatchEvent(type);
    else element._self?.dispatch(type, pointerAt(element._self, type));
  }

  handleActions(event: EventRecord, element: Plugin): void {
    try {
      // Spread last, these win over fields of the same name in the document. Actions of events
      // other than `click` run with their telemetry off.
      const common = {
        pluginId: element._id,
        source: element,
        ...(event.type !== 'click' && { disableTelemetry: true }),
      };
      // Copies, since `chain` and CommandManager write into the actions, and the record must be
      // unchanged when the event fires again.
      const actions = listOf(event.action).map((action): Action => ({ ...action, ...common }));
      for (const action of chain(actions)) CommandManager.handle(action);
    } catch (error) {
      const [action] = listOf(event?.action);
      showToaster('error', event ? `${event.type}: Event failed` : 'Event failed');
      logErrorEvent(error, {
        type: 'asset',
        objectId: action?.id,
        asset: action?.asset,
        action: action?.command ?? '',
      });
      console.warn('An event failed', error);
    }
  }

  processMouseTelemetry(event: EventRecord, { type, stageX, stageY }: Pointer, element: Plugin): void {
    // A type that the mapping lacks gives no name, and then nothing is sent.
    const mapping: Partial<Record<string, string>> = TelemetryService.getMouseEventMapping();
    this.processAppTelemetry(event, mapping[type], element, { type, x: stageX, y: stageY });
  }

  /** Sends INTERACT, unless there is no action or its telemetry is off. */
  processAppTelemetry(action: Action | EventRecord | undefined, type?: string, element?: Plugin, data?: object): void {
    if (!action || flagOf(action.disableTelemetry) || !type) return;
    const [inner] = listOf(action.action as EventRecord['action']);
    // The first value that is not empty counts: if neither the element's data nor the event has an
    // id or asset to offer, a first action with the asset `door` is reported as `door`.
    const id = element?._data.id || element?._data.asset || action.asset || inner?.asset || element?._type || 'none';
    TelemetryService.interact(type, textOf(id), type, { ...data, stageId: lessonStageId() });
  }
}

/** Hangs each action on the one that it runs with or after, and gives those that run by themselves. */
function chain(actions: Action[]): Action[] {
  // Given `a`, `b` after `a` and `c` with `a`, only `a` is returned, holding `b` in `children` and
  // `c` in `siblings`. The parent may stand later in the list, since the links are complete before
  // the first action runs. An action whose parent is not found runs by itself.
  return actions.filter((action) => {
    const parentId = action.after || action.with;
    if (!parentId) return true;
    const parent = actions.find(({ id }) => id === parentId);
    if (!parent) console.warn("Didn't find action with id:", parentId);
    if (parent && action.after) parent.children = [...listOf(parent.children), action];
    if (parent && action.with) parent.siblings = [...listOf(parent.siblings), action];
    return !parent;
  });
}

function listenOnPage(html: HTMLElement, type: PointerType, listener: (pointer: Pointer) => void): void {
  html.style.cursor = 'pointer';
  if (type === 'click') pressByKeys(html);
  html.addEventListener(PAGE_EVENTS[type], ({ clientX, clientY, buttons }) => {
    // `pointermove` also comes while no button is down, but `pressmove` means a drag.
    if (type === 'pressmove' && !buttons) return;
    // With the canvas 40 pixels from the left, a `clientX` of 150 becomes a `stageX` of 110. The
    // box is measured at each event, since scrolling or resizing can move it.
    const { left, top } = pageElement('gameCanvas').getBoundingClientRect();
    listener({ type, stageX: clientX - left, stageY: clientY - top });
  });
}

function pointerAt(node: SceneNode, type: PointerType): ScenePointerEvent {
  // No real pointer is involved, so the event is placed at the node's own origin.
  const { x, y } = node.localToGlobal(0, 0);
  return { type, target: node, currentTarget: node, stageX: x, stageY: y, stopPropagation: () => undefined };
}

export const EventManager = new Events();
