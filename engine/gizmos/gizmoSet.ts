/*
 * Keeps a list of handles together with the one transform they share. The matrix is composed anew
 * on each request, so the setters have nothing else to update. A handle learns its set when it is
 * added, and its label is taken down when it is removed. Names need not be unique, and a lookup
 * for a single handle returns the first match.
 */
import { Matrix4, Quaternion, Vector3 } from "../core/math";
import type { GizmoHandle } from "./handles/gizmoHandle";

/** Handles that share a position, an orientation and a size. */
export class GizmoSet {
  readonly handles: GizmoHandle[] = [];
  private readonly position = new Vector3();
  private readonly quaternion = new Quaternion();
  private readonly scale = new Vector3(1, 1, 1);
  private readonly matrix = new Matrix4();

  constructor(handles: readonly GizmoHandle[] = []) {
    this.addHandles(handles);
  }

  getPosition(): Vector3 {
    return this.position.clone();
  }

  setPosition(position: Vector3): void {
    this.position.copy(position);
  }

  /**
   * Hands out the live quaternion, not a copy as getPosition does, so a held reference follows
   * later calls to setOrientation.
   */
  getOrientation(): Readonly<Quaternion> {
    return this.quaternion;
  }

  setOrientation(quaternion: Quaternion): void {
    this.quaternion.copy(quaternion);
  }

  getScale(): Vector3 {
    return this.scale.clone();
  }

  setGizmoSize(size: number): void {
    this.scale.setScalar(size);
  }

  /** Valid until the next call. */
  getMatrix(): Matrix4 {
    return this.matrix.compose(this.position, this.quaternion, this.scale);
  }

  addHandles(handles: readonly GizmoHandle[]): void {
    for (const handle of handles) handle.parentGizmoSet = this;
    // Names are not checked here, so a set can hold several handles of one name; addHandle is the
    // way to avoid that.
    this.handles.push(...handles);
  }

  /** Does nothing when the set has a handle of that name. */
  addHandle(handle: GizmoHandle): void {
    if (!this.getHandleByName(handle.name)) this.addHandles([handle]);
  }

  /** Removes the first handle of that name. */
  removeHandle(name: string): void {
    const index = this.handles.findIndex((handle) => handle.name === name);
    if (index >= 0) this.handles.splice(index, 1)[0].removeLabel();
  }

  removeHandles(): void {
    // The labels go first, because they are found through the list that the next line empties.
    this.dispose();
    this.handles.length = 0;
  }

  setAllHandlesVisibility(visible: boolean): void {
    for (const handle of this.handles) handle.setVisible(visible);
  }

  getActiveHandle(): GizmoHandle | undefined {
    return this.handles.find((handle) => handle.isActive());
  }

  getHandleByName(name: string): GizmoHandle | undefined {
    return this.handles.find((handle) => handle.name === name);
  }

  getMultipleHandlesByName(name: string): GizmoHandle[] {
    return this.handles.filter((handle) => handle.name === name);
  }

  removeLabels(): void {
    for (const handle of this.handles) handle.removeLabel();
  }

  dispose(): void {
    this.removeLabels();
  }
}
