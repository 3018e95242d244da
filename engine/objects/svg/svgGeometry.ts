/*
 * Builds the meshes of one drawing and keeps their shape and layer heights in step with the
 * object's settings. All the work runs through one promise chain, the load first and then one job
 * per settings change, so two jobs never work on the meshes at the same time. A job that succeeds
 * ends by telling the object that its appearance has changed. The node tree keeps the groups,
 * while a flat list of leaves taken from it serves the updates.
 */
import { yieldWhenBusy } from "../../core/async/yieldToPage";
import { PluginChangeType } from "../../scene/plugin/pluginEnums";
import type { SVGNode } from "./createNodes";
import type { SVGGeometrySelectable } from "./svgGeometrySelectable";
import type { SVGObject } from "./svgObject";
import {
  type SVGObjectSettingsChange,
  SVGObjectSettingsChangeType,
  SVGShapesOffsetType,
} from "./svgObjectSettings";
import type { SVGShapes } from "./svgShapes";

interface Leaf {
  readonly selectable: SVGGeometrySelectable;
  /** The number of groups around it. */
  readonly level: number;
}

/** The meshes that an SVG object has made of one drawing. It starts to build them at once. */
export class SVGGeometry {
  private nodes: readonly SVGNode[] = [];
  private ownLeaves: readonly Leaf[] = [];
  /** The load, and then each update in turn. After a failure it stays rejected. */
  private pending = Promise.resolve();

  constructor(
    private readonly object: SVGObject,
    data: SVGShapes,
  ) {
    // The chain starts from a resolved promise, so the work begins only after the constructor has
    // returned.
    this.enqueue(() => this.loadGeometry(data));
  }

  /** Waits for the meshes to match the settings. */
  load(): Promise<void> {
    return this.pending;
  }

  /**
   * A job reads the settings when it runs, not when it is queued, so a late job sees the newest
   * values. Changes other than MESH only move the layers.
   */
  onSettingsChange({ type }: SVGObjectSettingsChange): void {
    this.enqueue(() =>
      type === SVGObjectSettingsChangeType.MESH ? this.updateSvgGeometry() : this.updateSvgPositions(),
    );
  }

  getNodes(): readonly SVGNode[] {
    return this.nodes;
  }

  /** In drawing order. */
  get leaves(): readonly Leaf[] {
    return this.ownLeaves;
  }

  /**
   * Looking at the top level is enough, since a leaf has no children and any nesting must start
   * with a group there.
   */
  hasTreeStructure(): boolean {
    return this.nodes.some(({ selectable }) => !selectable);
  }

  private enqueue(work: () => Promise<void> | void): void {
    this.pending = this.pending.then(work).then(() => this.object.emitChange(PluginChangeType.APPEARANCE));
    this.pending.catch(() => {}); // already reported; callers that await the load get the error
  }

  private async loadGeometry(data: SVGShapes): Promise<void> {
    const { object } = this;
    try {
      // Warnings go out before the data is checked, so a drawing that fails to parse still says
      // why.
      for (const text of await data.load()) this.warn(text);
      const [tree, root] = [data.getShapes(), data.getElement(false)];
      if (!tree || !root) throw new Error("missing svg data");
      const { createNodes } = await import("./createNodes");
      const { depth, curveSegments } = object.settings;
      this.nodes = await createNodes(tree, root, {
        parentObject: object,
        offsetInZ: object.offsetInZ,
        depth,
        curveSegments,
      });
    } catch (error) {
      // A drawing that couldn't be parsed has reported that in its warnings.
      if (data.getShapes()) this.warn(`The SVG drawing "${data.name}" can't be shown.`, error);
      // Thrown again so that the chain rejects and those who wait for the load hear of it.
      throw error;
    }
    this.ownLeaves = getLeaves(this.nodes, 0);
    const { settings } = object;
    // Without groups every level is 0, and an offset by structure could not separate the layers.
    if (!this.hasTreeStructure() && settings.layerOffsetType === SVGShapesOffsetType.structure) {
      settings.layerOffsetType = SVGShapesOffsetType.visibility;
      settings.layerOffset = 0;
    }
    this.updateSvgPositions();
  }

  private updateSvgPositions(): void {
    const { layerOffset, layerOffsetType } = this.object.settings;
    for (const [index, { selectable, level }] of this.leaves.entries()) {
      // With an offset of 2, a leaf at index 3 inside one group lies at 6 by index, but at 2 by
      // structure. Only the position changes, so no mesh is rebuilt.
      selectable.position.z =
        layerOffset * (layerOffsetType === SVGShapesOffsetType.structure ? level : index);
    }
  }

  private async updateSvgGeometry(): Promise<void> {
    const { depth, curveSegments } = this.object.settings;
    let hasFailed = false;
    for (const { selectable } of this.leaves) {
      await yieldWhenBusy();
      if (selectable.createGeometry(depth, curveSegments)) hasFailed = true;
    }
    // One warning covers the whole update, however many parts failed.
    if (hasFailed) this.warn("Boolean intersection has failed for some geometries.");
  }

  private warn(text: string, error?: unknown): void {
    this.object.sigError.emit({ self: this.object, text, error });
  }
}

/**
 * The walk is depth first, which keeps the leaves in drawing order; an empty group adds none.
 */
function getLeaves(nodes: readonly SVGNode[], level: number): Leaf[] {
  return nodes.flatMap(({ selectable, children }) =>
    selectable ? { selectable, level } : getLeaves(children, level + 1),
  );
}
