import { type Box3, Matrix3, type Matrix4, Ray, Sphere, Vector3 } from "../../core/math";
import { KDTTree, type TreeTriangle } from "../../geometry/tools/kdtTree";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import type { SceneLibrary } from "../../library/sceneLibrary";
import type { Plugin } from "../../scene/plugin/plugin";

const MAX_TREE_DEPTH = 20;
/** A tree whose geometry has been in none of that many bakes is dropped. */
const MAX_UNUSED_BAKES = 40;

interface CacheEntry {
  readonly revision: number;
  readonly box: Box3;
  kd?: KDTTree<TreeTriangle>;
  unusedTimes: number;
}

interface PlacedMesh {
  readonly object: Plugin;
  readonly geometry: QeltBufferGeometry;
  /** In scene space. Only a query that comes within it needs the tree. */
  readonly bounds: Sphere;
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

/** Finds objects by ray and by distance, in scene space. All queries share one bake, until it is invalidated. */
export class SceneQueries {
  private readonly kdtreecache = new Map<QeltBufferGeometry, CacheEntry>();
  private meshes: PlacedMesh[] | null = null;

  constructor(private readonly library: Pick<SceneLibrary, "getAll">) {}

  raycast(origin: Vector3, direction: Vector3): { object: Plugin | null; position: Vector3 | null } {
    let best = Number.MAX_VALUE;
    let nearest: Plugin | null = null;
    const ray = new Ray(origin, direction.clone().normalize());
    const [start, along] = [new Vector3(), new Vector3()];
    for (const { object, geometry, bounds, toLocal, toLocalLinear } of this.getMeshes()) {
      if (!ray.intersectsSphere(bounds)) continue;
      // The direction isn't normalised, so that the parameters of all meshes compare.
      start.copy(origin).applyMatrix4(toLocal);
      along.copy(direction).applyMatrix3(toLocalLinear);
      const { hit, maxParam } = this.getKDTree(geometry).rayIntersect(start, along, 0, best);
      if (hit && maxParam < best) [best, nearest] = [maxParam, object];
    }
    return { object: nearest, position: nearest && origin.clone().addScaledVector(direction, best) };
  }

  proximity(point: Vector3, maxDistance: number): { object: Plugin | null; distance: number } {
    let best = maxDistance;
    let nearest: Plugin | null = null;
    const local = new Vector3();
    for (const { object, geometry, bounds, toLocal, toLocalLinear } of this.getMeshes()) {
      if (bounds.distanceToPoint(point) > best) continue;
      const bound = transformLength(best, toLocalLinear);
      const distance = this.getKDTree(geometry).getDistanceToPoint(
        local.copy(point).applyMatrix4(toLocal),
        bound,
      );
      if (distance < bound) [best, nearest] = [(distance * best) / bound, object];
    }
    return { object: nearest, distance: best };
  }

  /** To be called when the scene has changed. */
  invalidate(): void {
    if (!this.meshes) return;
    this.meshes = null;
    for (const [geometry, entry] of this.kdtreecache)
      if (entry.unusedTimes++ > MAX_UNUSED_BAKES) this.kdtreecache.delete(geometry);
  }

  private getEntry(geometry: QeltBufferGeometry): CacheEntry {
    const revision = geometry.getRevision();
    let entry = this.kdtreecache.get(geometry);
    if (entry?.revision !== revision) {
      entry = { box: geometry.getBoundaryBox(), revision, unusedTimes: 0 };
      this.kdtreecache.set(geometry, entry);
    }
    entry.unusedTimes = 0;
    return entry;
  }

  private getKDTree(geometry: QeltBufferGeometry): KDTTree<TreeTriangle> {
    const entry = this.getEntry(geometry);
    entry.kd ??= buildTree(geometry);
    return entry.kd;
  }

  private getMeshes(): readonly PlacedMesh[] {
    if (this.meshes) return this.meshes;
    const meshes: PlacedMesh[] = [];
    for (const root of this.library.getAll().flatMap((object) => object.getBakedBufferGeometries({}))) {
      root.forEachChildAndThis((node) => {
        if (!node.vGeometry || node.vGeometry.isEmpty()) return;
        const world = node.getMatrixWorld();
        const bounds = this.getEntry(node.vGeometry)
          .box.clone()
          .applyMatrix4(world)
          .getBoundingSphere(new Sphere());
        const toLocal = world.invert();
        const toLocalLinear = new Matrix3().setFromMatrix4(toLocal);
        meshes.push({
          object: node.originalLo as Plugin,
          geometry: node.vGeometry,
          bounds,
          toLocal,
          toLocalLinear,
        });
      });
    }
    this.meshes = meshes;
    return meshes;
  }
}
