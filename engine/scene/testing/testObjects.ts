/*
 * Provides simple objects and settings for tests, and a recorder that gathers the changes an
 * object emits until they are asked for.
 */
import { type Box3, Matrix4, Vector3, type Vector3Like } from "../../core/math";
import type { ChangeRecord } from "../../core/model/changeRecord";
import type { Signal } from "../../core/signal";
import { Plugin } from "../plugin/plugin";
import { PluginSettings } from "../plugin/pluginSettings";

/** What an object has emitted since the last call: the type of each change, with its data when it has any. */
export function recordChanges(object: { readonly sigChange: Signal<ChangeRecord<unknown, unknown>> }) {
  let changes: unknown[] = [];
  // A change without data is recorded as its bare type, one with data as a pair; null counts as
  // data.
  object.sigChange.connect(({ type, data }) => changes.push(data === undefined ? type : [type, data]));
  return (): unknown[] => {
    const taken = changes;
    changes = [];
    return taken;
  };
}

export class TestSettings extends PluginSettings<{ readonly data?: string }> {
  constructor(
    public value = 0,
    id?: string,
  ) {
    super(id);
  }

  clone(): TestSettings {
    return new TestSettings(this.value);
  }

  copy(other: TestSettings): void {
    // Equal values emit nothing.
    if (this.equals(other)) return;
    this.value = other.value;
    this.sigChange.emit({});
  }

  equals(other: TestSettings): boolean {
    return this.value === other.value;
  }
}

/** An object for tests, whose extent is a list of points. */
export class TestObject extends Plugin<TestSettings | null> {
  constructor(
    name = "Object",
    readonly points: readonly Vector3Like[] = [],
    settings: TestSettings | null = null,
  ) {
    super(null, name, settings);
  }

  clone(): TestObject {
    const clone = new TestObject(this.name, this.points);
    clone.copy(this);
    return clone;
  }

  getBBox(box: Box3, matrix = new Matrix4()): Box3 {
    // The box is grown, not reset, so the caller decides what it starts from.
    for (const { x, y, z } of this.points) box.expandByPoint(new Vector3(x, y, z).applyMatrix4(matrix));
    // Cloned because multiply changes the matrix in place, which would shift the next siblings.
    // Under an identity matrix, a child moved by 5 along x puts its point (1, 0, 0) at (6, 0, 0).
    for (const child of this.children) child.getBBox(box, matrix.clone().multiply(child.getLocalMatrix()));
    return box;
  }
}
