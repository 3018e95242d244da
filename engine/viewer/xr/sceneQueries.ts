import { Matrix3, type Matrix4, Vector3 } from "../../core/math";
import { KDTTree, type TreeTriangle } from "../../geometry/tools/kdtTree";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import type { SceneLibrary } from "../../library/sceneLibrary";
import type { Plugin } from "../../scene/plugin/plugin";

const MAX_TREE_DEPTH = 20;
/** A tree that no query has used for longer is dropped. */
const MAX_UNUSED_STEPS = 40;

interface PlacedMesh {
  readonly object: Plugin;
  readonly tree: KDTTree<TreeTriangle>;
  readonly toLocal: Matrix4;
  readonly toLocalLinear: Matrix3;
}

/** The largest extent of a cube of that size, once it is transformed. */
export function transformLength(length: number, linear: Matrix3): number {
  const { x, y, z } = new Vector3().setScalar(length).applyMatrix3(linear);
  return Math.max(Math.abs(x), Math.abs(y), Math.abs(z));
}

function buildTree(geometry: QeltBufferGeometry): KDTTree<TreeTriangle> {
  const { vertices } = geometry;
  const corner = (offset: number) => new Vector3().fromArray(vertices, offset);
  const triangles: TreeTriangle[] = [];
  for (let i = 0; i + 9 <= vertices.length; i += 9)
    triangles.push({ vertices: [corner(i), corner(i + 3), corner(i + 6)] });
  return new KDTTree(triangles, MAX_TREE_DEPTH, geometry.getBoundaryBox());
}

/** Finds objects by ray and by distance, in scene space. The queries of one step share one bake of the scene. */
export class SceneQueries {
  private readonly kdtreecache = new Map<
    QeltBufferGeometry,
    { readonly kd: KDTTree<TreeTriangle>; readonly revision: number; unusedTimes: number }
  >();
  private meshes: PlacedMesh[] | null = null;

  constructor(private readonly library: Pick<SceneLibrary, "getAll">) {}

  raycast(origin: Vector3, direction: Vector3): { object: Plugin | null; position: Vector3 | null } {
    let best = Number.MAX_VALUE;
    let nearest: Plugin | null = null;
    const [start, along] = [new Vector3(), new Vector3()];
    for (const { object, tree, toLocal, toLocalLinear } of this.getMeshes()) {
      // The direction isn't normalised, so that the parameters of all meshes compare.
      start.copy(origin).applyMatrix4(toLocal);
      along.copy(direction).applyMatrix3(toLocalLinear);
      const { hit, maxParam } = tree.rayIntersect(start, along, 0, best);
      if (hit && maxParam < best) [best, nearest] = [maxParam, object];
    }
    return { object: nearest, position: nearest && origin.clone().addScaledVector(direction, best) };
  }

  proximity(point: Vector3, maxDistance: number): { object: Plugin | null; distance: number } {
    let best = maxDistance;
    let nearest: Plugin | null = null;
    const local = new Vector3();
    for (const { object, tree, toLocal, toLocalLinear } of this.getMeshes()) {
      const bound = transformLength(best, toLocalLinear);
      const distance = tree.getDistanceToPoint(local.copy(point).applyMatrix4(toLocal), bound);
      if (distance < bound) [best, nearest] = [(distance * best) / bound, object];
    }
    return { object: nearest, distance: best };
  }

  endStep(): void {
    this.meshes = null;
    for (const [geometry, entry] of this.kdtreecache)
      if (entry.unusedTimes++ > MAX_UNUSED_STEPS) this.kdtreecache.delete(geometry);
  }

  private getKDTree(geometry: QeltBufferGeometry): KDTTree<TreeTriangle> {
    const revision = geometry.getRevision();
    let entry = this.kdtreecache.get(geometry);
    if (entry?.revision !== revision) {
      entry = { kd: buildTree(geometry), revision, unusedTimes: 0 };
      this.kdtreecache.set(geometry, entry);
    }
    entry.unusedTimes = 0;
    return entry.kd;
  }

  private getMeshes(): readonly PlacedMesh[] {
    if (this.meshes) return this.meshes;
    const meshes: PlacedMesh[] = [];
    for (const root of this.library.getAll().flatMap((object) => object.getBakedBufferGeometries({}))) {
      root.forEachChildAndThis((node) => {
        if (!node.vGeometry || node.vGeometry.isEmpty()) return;
        const toLocal = node.getMatrixWorld().invert();
        const toLocalLinear = new Matrix3().setFromMatrix4(toLocal);
        meshes.push({
          object: node.originalLo as Plugin,
          tree: this.getKDTree(node.vGeometry),
          toLocal,
          toLocalLinear,
        });
      });
    }
    this.meshes = meshes;
    return meshes;
  }
}
