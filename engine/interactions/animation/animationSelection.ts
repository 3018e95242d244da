/*
 * Keeps the timeline selection: one animation, the ids of selected keyframes and the selected
 * object rows. Assigning a property emits `sigChange`, while `setKeyframes` and `setObjectRows`
 * change the data silently so that `updateData` can write both and emit once. Collections are
 * copied when stored, but the `keyframes` and `objectRows` getters return the live ones.
 */
import { Signal } from "../../core/signal";
import { equalSetsUnordered } from "../../core/values/sets";
import type { Plugin } from "../../scene/plugin/plugin";
import type { Animation } from "./animation";

/** What is selected in the timeline of an animation: keyframes by id, and the rows of objects. */
export class AnimationSelection {
  readonly sigChange = new Signal<AnimationSelection>();
  private pAnimation: Animation | null = null;
  private pKeyframes = new Set<string>();
  private pObjectRows = new Map<string, Plugin>();

  /**
   * Asks only whether an animation is set; `isAnimationEmpty` asks only about keyframes and rows.
   */
  isEmpty(): boolean {
    return this.pAnimation === null;
  }

  isAnimationEmpty(): boolean {
    return this.pKeyframes.size === 0 && this.pObjectRows.size === 0;
  }

  get animation(): Animation | null {
    return this.pAnimation;
  }

  /** Deselects the keyframes but keeps the rows. */
  set animation(animation: Animation | null) {
    if (animation === this.pAnimation) return;
    this.pAnimation = animation;
    // Clears in place, so a set obtained earlier from `keyframes` becomes empty too.
    this.pKeyframes.clear();
    this.sigChange.emit(this);
  }

  get keyframes(): Set<string> {
    return this.pKeyframes;
  }

  set keyframes(ids: ReadonlySet<string>) {
    // Emits even if the ids are the same as before.
    this.updateData(this.pObjectRows, ids);
  }

  get objectRows(): Map<string, Plugin> {
    return this.pObjectRows;
  }

  set objectRows(rows: ReadonlyMap<string, Plugin>) {
    this.updateData(rows, this.pKeyframes);
  }

  get plugins(): Plugin[] {
    // An object with two selected rows appears twice.
    return [...this.pObjectRows.values()];
  }

  get rows(): Set<string> {
    return new Set(this.pObjectRows.keys());
  }

  /** Emits nothing. */
  setKeyframes(ids: ReadonlySet<string>): void {
    if (!this.equalKeyframes(ids)) this.pKeyframes = new Set(ids);
  }

  /** Emits nothing. */
  setObjectRows(rows: ReadonlyMap<string, Plugin>): void {
    if (!this.equalObjectRows(rows)) this.pObjectRows = new Map(rows);
  }

  updateData(rows: ReadonlyMap<string, Plugin>, ids: ReadonlySet<string>): void {
    this.setObjectRows(rows);
    this.setKeyframes(ids);
    this.sigChange.emit(this);
  }

  clearData(): void {
    // The animation stays set, and nothing is emitted if there was nothing to clear.
    if (!this.isAnimationEmpty()) this.updateData(new Map(), new Set());
  }

  clone(): AnimationSelection {
    const clone = new AnimationSelection();
    // The clone has its own signal and collections, so listeners of this selection don't hear
    // about its changes.
    clone.replaceBy(this);
    return clone;
  }

  replaceBy(other: AnimationSelection | null | undefined): void {
    // A missing selection is ignored rather than treated as an empty one.
    if (!other || this.equals(other)) return;
    this.pAnimation = other.pAnimation;
    this.pKeyframes = new Set(other.pKeyframes);
    this.pObjectRows = new Map(other.pObjectRows);
    this.sigChange.emit(this);
  }

  equals(other: AnimationSelection): boolean {
    return (
      this.pAnimation === other.pAnimation &&
      this.equalKeyframes(other.pKeyframes) &&
      this.equalObjectRows(other.pObjectRows)
    );
  }

  equalKeyframes(ids: ReadonlySet<string>): boolean {
    return equalSetsUnordered(this.pKeyframes, ids);
  }

  /** Compares the objects, not the row keys. */
  equalObjectRows(rows: ReadonlyMap<string, Plugin>): boolean {
    // The sizes are needed because sets merge repeats: two rows of one object and a single row of
    // it give equal sets, but 2 and 1 rows differ.
    return (
      rows.size === this.pObjectRows.size &&
      equalSetsUnordered(new Set(rows.values()), new Set(this.pObjectRows.values()))
    );
  }
}
