import { Matrix4 } from "../../core/math";
import { notifications } from "../../core/messages/notifications";
import { type BakedShape, type GeometryBake, groupGeometryBake } from "../../core/model/geometryBake";
import { sceneObjects, sceneObjectsUiNames } from "../../core/model/sceneObjects";
import { field, withFields } from "../../core/settings/fields";
import { Signal } from "../../core/signal";
import { structuredGeometryToBuffer } from "../../geometry/conversions";
import { subdivide } from "../../geometry/edits/subdivide";
import { StructuredGeometry } from "../../geometry/polygonMesh/structuredGeometry";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import type { Plugin, PluginError } from "../../scene/plugin/plugin";
import type { BakeSettings } from "../../scene/plugin/pluginBakes";
import { Selection } from "../../scene/selection/selection";
import type { UVProjectionTarget } from "../../scene/uvProjection/uv0Projection";
import { Modifier } from "../modifier";
import { ModifierSettings } from "../modifierSettings";
import { createPiece, getLeafGeometry, type Piece } from "../piece";
import {
  copyAsSurface,
  copyAsTriangles,
  countPolygons,
  MAX_COPIED_POLYGONS,
  MAX_RESULT_FACES,
} from "./polygonCopies";

export class SubdivisionSurfaceSettings extends withFields(ModifierSettings, {
  /**
   * The number of passes, rounded up; the face limit may allow fewer. With NaN, which a node without a level has, there
   * are none.
   */
  level: field(1, { limit: (level) => Math.max(1, Math.min(5, level)), comparesBeforeLimit: true }),
}) {}

interface CacheEntry {
  readonly result: QeltBufferGeometry;
  readonly sourceVersion: number;
}

/** Smooths its children by Catmull-Clark subdivision. */
export class SubdivisionSurface extends Modifier<SubdivisionSurfaceSettings> {
  override type: string = sceneObjects.SUBDIVISION_SURFACE;
  override readonly sigError = new Signal<PluginError>();
  /** By the children's geometries, so that a child that only moves isn't subdivided again. */
  readonly subdividedGeometriesCache = new Map<BakedShape, CacheEntry>();

  constructor(
    settings = new SubdivisionSurfaceSettings(),
    name: string = sceneObjectsUiNames.SUBDIVISION_SURFACE,
    id?: string | null,
    instanceId?: string | null,
  ) {
    super(name, settings, id, instanceId);
  }

  override canModifyChildren(): boolean {
    return true;
  }

  override isGenerative(): boolean {
    return true;
  }

  override onSettingsChange(): void {
    this.subdividedGeometriesCache.clear();
    super.onSettingsChange();
  }

  override onUpdateUVProjection(): void {
    this.subdividedGeometriesCache.clear();
    super.onUpdateUVProjection();
  }

  protected bakeChild(child: Plugin, ignoreVisibility: boolean): GeometryBake<BakedShape>[] {
    return child.getBakedGeometries({ ignoreVisibility, ignoreHiddenTransformation: true });
  }

  /** Moving the vertices of a mesh raises its revision without a change being emitted. */
  override updateOperationResult(): void {
    for (const source of this.subdividedGeometriesCache.keys()) this.needsUpdate ||= !this.getResult(source);
    super.updateOperationResult();
  }

  private getResult(source: BakedShape): QeltBufferGeometry | undefined {
    const entry = this.subdividedGeometriesCache.get(source);
    return entry?.sourceVersion === source.getRevision() ? entry.result : undefined;
  }

  protected computePieces(): Piece[] {
    const cache = this.subdividedGeometriesCache;
    const leaves = this.getLeaves();
    const ids = new Map(leaves.map((leaf) => [getLeafGeometry(leaf), leaf.original.getGeometryInstanceId()]));
    const canCopy = this.limitPolygons();
    for (const source of [...ids.keys()]) if (!canCopy(source)) ids.delete(source);
    for (const source of cache.keys()) if (!ids.has(source) || !this.getResult(source)) cache.delete(source);

    const stale = new Map<BakedShape, UVProjectionTarget>();
    let facesLeft = MAX_COPIED_POLYGONS;
    for (const [source, id] of ids) {
      const { passes, faceCount } = planPasses(
        source,
        this.settings.level,
        Math.min(facesLeft, MAX_RESULT_FACES),
      );
      facesLeft -= faceCount;
      if (!cache.has(source))
        stale.set(source, { g: this.subdivideCopy(source, passes), id, m: new Matrix4() });
    }
    this.applyUVProjection([...stale.values()]);
    for (const [source, { g }] of stale) {
      const result = g instanceof StructuredGeometry ? structuredGeometryToBuffer(g) : g;
      cache.set(source, { result, sourceVersion: source.getRevision() });
    }
    return leaves.map((leaf) => {
      const source = getLeafGeometry(leaf);
      return createPiece(leaf.original, this.getResult(source) ?? source, leaf.matrix);
    });
  }

  /** The results are projected as polygons, each in its own space, before they are cached. */
  protected override projectPieces(): void {}

  /** After a failure the copy is used as it is, so that each is reported once. */
  private subdivideCopy(source: BakedShape, passes: number): BakedShape {
    if (!this.settings.level) return copyAsTriangles(source);
    try {
      if (passes === 0) throw new RangeError("The result would have too many faces");
      const mesh = copyAsSurface(source);
      const selection = new Selection(); // with one, open borders are smoothed too
      selection.addFaces([...mesh.facesSet]);
      subdivide(mesh, null, { subs: passes, selection });
      mesh.computeSmoothNormals(this.getSmoothThreshold());
      return mesh;
    } catch (error) {
      this.sigError.emit({ self: this, error, text: notifications.PLUGINS.SUBDIVISIONS.RESULT_ERROR.text() });
      return copyAsTriangles(source);
    }
  }

  override createBakedGeometries(settings: BakeSettings): GeometryBake<BakedShape>[] {
    return groupGeometryBake(
      this.copyChildTrees(settings, (source) => this.getResult(source)),
      this,
    );
  }
}

/** The passes of a level that stay below a number of faces. The first makes one of every corner, and each further one four. */
function planPasses(
  source: BakedShape,
  level: number,
  maxFaces: number,
): { readonly passes: number; readonly faceCount: number } {
  let [passes, faceCount] = [0, 0];
  for (let next = countPolygons(source).corners; passes < level && next <= maxFaces; next *= 4) {
    passes++;
    faceCount = next;
  }
  return { passes, faceCount };
}
