import type { StructuredGeometry } from "../../geometry/polygonMesh/structuredGeometry";
import type { Animation } from "../../interactions/animation/animation";
import type { KeyframesMap } from "../../interactions/animation/keyframesMap";
import { BufferObject } from "../../scene/meshes/bufferObject";
import type { Plugin } from "../../scene/plugin/plugin";
import { findInTrees } from "../treeNodes";

/** Whether pasted objects can share data with their originals. */
export const DuplicateLinkState = { NONE: 0, LINKABLE: 1, UNLINKABLE: 2 } as const;
export type DuplicateLinkState = (typeof DuplicateLinkState)[keyof typeof DuplicateLinkState];

const canShareData = (object: Plugin) =>
  object instanceof BufferObject || object.canHaveMaterial() || object.hasSettings();

/** Copied objects, or the copied elements of a mesh that is being edited. */
export class DuplicatedObjects {
  readonly timestamp = Date.now();

  constructor(
    readonly geometry: StructuredGeometry | null = null,
    /** The clones of `sourceObjects`, in the same order. */
    readonly objects: readonly Plugin[] = [],
    readonly sourceObjects: readonly Plugin[] = [],
  ) {}

  isEmpty(): boolean {
    return this.geometry === null && this.objects.length === 0;
  }

  getState(): DuplicateLinkState {
    if (this.isEmpty()) return DuplicateLinkState.NONE;
    return findInTrees(this.objects, canShareData)
      ? DuplicateLinkState.LINKABLE
      : DuplicateLinkState.UNLINKABLE;
  }
}

/** Copied keyframes of one animation. */
export class DuplicatedKeyframes {
  readonly timestamp = Date.now();

  constructor(
    readonly animation: Animation | null = null,
    /** The clones of `sourceKeyframes`. */
    readonly keyframes: KeyframesMap = new Map(),
    readonly sourceKeyframes: KeyframesMap = new Map(),
  ) {}

  isEmpty(): boolean {
    return this.keyframes.size === 0;
  }
}
