import { Signal } from "../core/signal";
import type { ExpressionValue } from "../expressions/expressionValue";
import type { ConfiguratorRecord } from "../library/configuration/stateRecords";
import type { SceneLibrary } from "../library/sceneLibrary";
import { ApiEvents, isApiEvent } from "./apiMessages";

type Position = Pick<MouseEvent, "clientX" | "clientY">;
type Press = Position & Pick<MouseEvent, "button">;
type KeyPress = Pick<KeyboardEvent, "key" | "code" | "altKey" | "ctrlKey" | "shiftKey" | "metaKey">;

/** What the listeners of the engine's events get. */
export interface ApiEventPayloads {
  configurator_state_change: ConfiguratorRecord[];
  mouse_move: Position;
  mouse_drag: Position;
  mouse_click: Press;
  mouse_down: Press;
  mouse_up: Position;
  mouse_wheel: Pick<WheelEvent, "deltaX" | "deltaY">;
  key_down: KeyPress;
  hovered_object: string | null;
}

/** Its payload depends on the event. */
export type EventCallback = (payload: never) => unknown;

/** The events that a host page can listen to: those of the engine, and by any other name those that the scene sends. */
export class EventManager {
  readonly sigCanvasMouseMove = new Signal<Position>();
  readonly sigCanvasMouseDrag = new Signal<Position>();
  readonly sigCanvasClick = new Signal<Press>();
  readonly sigCanvasMouseDown = new Signal<Press>();
  readonly sigCanvasMouseUp = new Signal<Position>();
  readonly sigCanvasMouseWheel = new Signal<Pick<WheelEvent, "deltaX" | "deltaY">>();
  readonly sigCanvasKeyDown = new Signal<KeyPress>();
  readonly sigHoveredObjectChanged = new Signal<string | null>();
  readonly sigConfiguratorStateChange: Signal<ConfiguratorRecord[]>;
  /** The name that was last reported; null while nobody listens. */
  hoveredObject: { readonly name: string | null } | null = null;

  private readonly signals: Readonly<Record<string, Signal<unknown>>>;
  private readonly sceneCallbacks = new Map<string, (value: ExpressionValue) => unknown>();

  constructor(library: SceneLibrary) {
    this.sigConfiguratorStateChange = library.sigConfiguratorStateChange;
    this.signals = {
      [ApiEvents.CONFIGURATOR_STATE_CHANGE]: this.sigConfiguratorStateChange,
      [ApiEvents.MOUSE_MOVE]: this.sigCanvasMouseMove,
      [ApiEvents.MOUSE_DRAG]: this.sigCanvasMouseDrag,
      [ApiEvents.MOUSE_CLICK]: this.sigCanvasClick,
      [ApiEvents.MOUSE_DOWN]: this.sigCanvasMouseDown,
      [ApiEvents.MOUSE_UP]: this.sigCanvasMouseUp,
      [ApiEvents.MOUSE_WHEEL]: this.sigCanvasMouseWheel,
      [ApiEvents.KEY_DOWN]: this.sigCanvasKeyDown,
      [ApiEvents.HOVERED_OBJECT]: this.sigHoveredObjectChanged,
    };
    library.interactions.sigSendEventRequest.connect(({ name }) =>
      this.sceneCallbacks.get(name)?.(library.variableLibrary.search(name)?.value),
    );
  }

  getSignal(eventType: string): Signal<unknown> | undefined {
    return isApiEvent(eventType) ? this.signals[eventType] : undefined;
  }

  /** A scene event has one callback, the last. */
  connectCallback(eventType: string, callback: EventCallback): void {
    const listener = callback as (payload: unknown) => unknown;
    const signal = this.getSignal(eventType);
    if (signal) signal.connect(listener, this);
    else this.sceneCallbacks.set(eventType, listener);
    if (eventType === ApiEvents.HOVERED_OBJECT) this.hoveredObject = { name: null };
  }

  /** Without a callback, all of the host's. The engine's own listeners of a signal stay. */
  disconnectCallback(eventType: string, callback?: EventCallback): void {
    const signal = this.getSignal(eventType);
    signal?.forEachSlot((slot) => {
      if (!callback || slot.callback === callback) signal.disconnect(slot.callback, this);
    });
    this.sceneCallbacks.delete(eventType);
    if (this.sigHoveredObjectChanged.connNo() === 0) this.hoveredObject = null;
  }

  /** Takes the name of the object under the pointer, and emits when it is a new one. */
  reportHover(name: string | null): void {
    if (!this.hoveredObject || this.hoveredObject.name === name) return;
    this.hoveredObject = { name };
    this.sigHoveredObjectChanged.emit(name);
  }
}
