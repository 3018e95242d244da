/*
 * Stores the options of a vector drawing object and sorts every change of them into a kind, so
 * that a listener can tell a new drawing from a new mesh or a new layer height. One table ties the
 * field names to the kinds, and both single edits and copies report through it.
 */
import { copyFields, equalFields, field, withFields } from "../../core/settings/fields";
import { PluginSettings } from "../../scene/plugin/pluginSettings";
import type { SVGShapes } from "./svgShapes";

export const SVGObjectSettingsChangeType = { MESH: 0, OFFSET: 1, DATA: 2 } as const;
export type SVGObjectSettingsChangeType =
  (typeof SVGObjectSettingsChangeType)[keyof typeof SVGObjectSettingsChangeType];

/** What a layer's height follows: its place in the drawing order, or its depth in the group tree. */
export const SVGShapesOffsetType = { visibility: "visibility", structure: "structure" } as const;
export type SVGShapesOffsetType = (typeof SVGShapesOffsetType)[keyof typeof SVGShapesOffsetType];

export interface SVGObjectSettingsChange {
  readonly s: SVGObjectSettings;
  readonly type: SVGObjectSettingsChangeType;
}

const { MESH, OFFSET, DATA } = SVGObjectSettingsChangeType;
const MAX_CURVE_SEGMENTS = 30;

const SHAPE_OPTIONS = ["curveSegments", "depth"];
const POSITION = ["layerOffset", "layerOffsetType"];

/** The fields behind each kind of change, in the order in which a copy emits. */
const GROUPS: readonly (readonly [SVGObjectSettingsChangeType, readonly string[]])[] = [
  [DATA, ["data"]],
  [MESH, SHAPE_OPTIONS],
  [OFFSET, POSITION],
];

export class SVGObjectSettings extends withFields(PluginSettings<SVGObjectSettingsChange>, {
  data: null as SVGShapes | null,
  layerOffset: 1,
  layerOffsetType: SVGShapesOffsetType.visibility as SVGShapesOffsetType,
  curveSegments: field(MAX_CURVE_SEGMENTS, {
    // Keeps the count from 1 to 30: 0 becomes 1, and 50 becomes 30.
    limit: (count) => Math.min(Math.max(count, 1), MAX_CURVE_SEGMENTS),
    comparesBeforeLimit: true,
  }),
  depth: 0,
}) {
  override onFieldChange(name: string): void {
    // A field that is in none of the groups emits nothing here.
    for (const [type, names] of GROUPS) if (names.includes(name)) this.sigChange.emit({ s: this, type });
  }

  clone(): SVGObjectSettings {
    const clone = new SVGObjectSettings();
    clone.copy(this);
    return clone;
  }

  copy(other: SVGObjectSettings): void {
    for (const [type, names] of GROUPS) {
      // Equal groups stay silent. The others are copied and reported one at a time, so a listener
      // to the data change still sees the old depth if that differs as well.
      if (equalFields<SVGObjectSettings>(this, other, names)) continue;
      copyFields<SVGObjectSettings>(this, other, names);
      this.sigChange.emit({ s: this, type });
    }
  }

  equals(other: SVGObjectSettings): boolean {
    // Drawings are compared by identity: two that were read from the same file count as different.
    return this.data === other.data && this.equalsInShapeOptions(other) && this.equalsInPosition(other);
  }

  equalsInShapeOptions(other: SVGObjectSettings): boolean {
    return equalFields<SVGObjectSettings>(this, other, SHAPE_OPTIONS);
  }

  equalsInPosition(other: SVGObjectSettings): boolean {
    return equalFields<SVGObjectSettings>(this, other, POSITION);
  }
}
