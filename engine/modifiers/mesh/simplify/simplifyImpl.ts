/*
 * Splits simplification into two steps that share a map of prepared sources per child. The first
 * prepares a child's leaves and replaces what the map held for it; the second turns the stored
 * sources of the children into one flat list of pieces, without preparing them again.
 */
import type { BakedShape, FlattenedGeometryBake } from "../../../core/model/geometryBake";
import type { Plugin } from "../../../scene/plugin/plugin";
import type { Piece } from "../../piece";
import type { SimplifySettings } from "./simplify";

/** A simplification strategy. Its sources and results are copies, in the modifier's space. */
export abstract class SimplifyImpl<Source = unknown> {
  protected readonly sources = new Map<Plugin, readonly Source[]>();

  protected abstract prepare(leaf: FlattenedGeometryBake<BakedShape>, settings: SimplifySettings): Source;
  protected abstract simplifySource(source: Source, fraction: number): Piece;

  updateOrigGeometries(
    child: Plugin,
    leaves: readonly FlattenedGeometryBake<BakedShape>[],
    settings: SimplifySettings,
  ): void {
    this.sources.set(
      child,
      leaves.map((leaf) => this.prepare(leaf, settings)),
    );
  }

  removeChild(child: Plugin): void {
    this.sources.delete(child);
  }

  /**
   * Despite its name, `numOfVertices` is handed on as the fraction.
   */
  updateOperationResult({ numOfVertices }: SimplifySettings): Piece[] {
    return [...this.sources.values()]
      .flat()
      .map((source) => this.simplifySource(source as Source, numOfVertices));
  }
}
