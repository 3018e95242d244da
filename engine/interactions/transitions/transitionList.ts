import { Quaternion } from "../../core/math";
import { getInterpolatedValue, type InterpolationType } from "../../core/math/interpolation";
import { Signal } from "../../core/signal";
import type { Plugin, PluginChange } from "../../scene/plugin/plugin";

/** What transformation states and look-ats have in common: a timed move of one object toward a target. */
export interface Transition {
  readonly object: Plugin;
  /** What the destination depends on; null for a fixed destination. */
  readonly target: object | null;
  /** The target is the object or lies below it, so it isn't followed. */
  readonly targetingSelfOrChild: boolean;
  /** In seconds, as is `duration`. */
  time: number;
  readonly duration: number;
  readonly interpolationType: InterpolationType;
  dirtyDestinationTransformation: boolean;
  /** Ends the transition's subscriptions. */
  disconnect?: () => void;
}

/** The running transitions, at most one per object, ordered so that an object moves before those that follow it. */
export class TransitionList<Item extends Transition> {
  readonly sigPlaying = new Signal();
  readonly sigEnded = new Signal();
  private readonly items = new Map<Plugin, Item>();

  values(): IterableIterator<Item> {
    return this.items.values();
  }

  has(object: Plugin): boolean {
    return this.items.has(object);
  }

  insert(transition: Item): void {
    this.sigPlaying.emit();
    this.items.set(transition.object, transition);
    // Each transition moves once at most: two objects may follow each other.
    const moved = new Set(isFollowing(transition) ? [transition] : []);
    for (const leader of moved) {
      for (const item of [...this.items.values()]) {
        if (item.target !== leader.object || !isFollowing(item) || moved.has(item)) continue;
        moved.add(item);
        this.items.delete(item.object);
        this.items.set(item.object, item);
      }
    }
  }

  drop(object: Plugin): void {
    this.items.get(object)?.disconnect?.();
    this.items.delete(object);
  }

  clear(): void {
    for (const object of this.items.keys()) this.drop(object);
  }

  /** Runs one frame of `deltaTime` milliseconds. Finished transitions stay for as long as they follow a target. */
  advance(
    deltaTime: number,
    updateDestination: (transition: Item) => void,
    apply: (transition: Item) => void,
  ): void {
    if (this.items.size === 0) return;
    for (const transition of this.items.values()) {
      if (transition.dirtyDestinationTransformation && transition.target !== null) {
        updateDestination(transition);
        transition.dirtyDestinationTransformation = false;
      } else if (!isRunning(transition)) {
        continue;
      }
      transition.time += deltaTime / 1000;
      apply(transition);
    }
    for (const transition of this.items.values()) {
      if (!isRunning(transition) && !isFollowing(transition)) this.drop(transition.object);
    }
    if (this.items.size === 0) this.sigEnded.emit();
  }
}

export function isRunning({ time, duration }: Transition): boolean {
  return time < duration;
}

function isFollowing({ target, targetingSelfOrChild }: Transition): boolean {
  return target !== null && !targetingSelfOrChild;
}

/** The value between source and destination at the transition's time. Rotations take the short way. */
export function blend<T>({ interpolationType, time, duration }: Transition, prevPoint: T, nextPoint: T): T {
  return getInterpolatedValue({
    interpolationType,
    deltaTime: duration,
    time: time / duration,
    prevPoint,
    nextPoint: alignSign(nextPoint, prevPoint),
  });
}

/** A quaternion and its negative are one rotation. Returns the one that is nearer to the reference. */
function alignSign<T>(value: T, reference: T): T {
  if (!(value instanceof Quaternion && reference instanceof Quaternion && value.dot(reference) < 0))
    return value;
  return new Quaternion(-value.x, -value.y, -value.z, -value.w) as T;
}

/** Returns the function that disconnects the listener again. */
export function listenTo(objects: readonly Plugin[], listener: (change: PluginChange) => void): () => void {
  for (const object of objects) object.sigChange.connect(listener);
  return () => {
    for (const object of objects) object.sigChange.disconnect(listener);
  };
}
