/*
 * Answers ray and distance queries against the visible objects of a library. Objects are baked
 * into meshes, which are placed in scene space and gathered in one list that lasts until something
 * is invalidated. A query skips meshes by their bounding spheres, then takes the ray or point into
 * the space of each remaining mesh and asks its tree. Callers must report changes through
 * invalidate, or the answers stay those of the old scene.
 */
import { type Box3, Matrix3, Matrix4, Ray, Sphere, Vector3 } from "../../core/math";
import type { BakedShape } from "../../core/model/geometryBake";
import { structuredGeometryToBuffer } from "../../geometry/conversions";
import { StructuredGeometry } from "../../geometry/polygonMesh/structuredGeometry";
import { KDTTree, type TreeTriangle } from "../../geometry/tools/kdtTree";
import type { SceneLibrary } from "../../library/sceneLibrary";
import { EmptyObject } from "../../scene/groups/emptyObject";
import type { Plugin } from "../../scene/plugin/plugin";
import { readWorldMatrix } from "../../scene/plugin/pluginMatrices";

const MAX_TREE_DEPTH = 20;
const IDENTITY = new Matrix4();

/** The largest extent of a cube of that size, once it is transformed. */
export function transformLength(length: number, linear: Matrix3): number {
  // A scale of 0.5 without rotation turns 40 into 20. Components can be negative after a rotation
  // or mirroring, hence the absolute values.
  const { x, y, z } = new Vector3().setScalar(length).applyMatrix3(linear);
  return Math.max(Math.abs(x), Math.abs(y), Math.abs(z));
}

/** One revision of a geometry. Its tree is built when a query first comes near. */
class Triangles {
  readonly revision: number;
  readonly box: Box3;
  private kd: KDTTree<TreeTriangle> | undefined;

  constructor(private readonly geometry: BakedShape) {
    this.revision = geometry.getRevision();
    this.box = geometry.getBoundaryBox();
  }

  getKDTree(): KDTTree<TreeTriangle> {
    if (this.kd) return this.kd;
    const { geometry } = this;
    const { vertices } =
      geometry instanceof StructuredGeometry ? structuredGeometryToBuffer(geometry) : geometry;
    const corner = (offset: number) => new Vector3().fromArray(vertices, offset);
    const triangles: TreeTriangle[] = [];
    // Nine numbers make one triangle; an incomplete rest is left out, so 20 numbers give two
    // triangles.
    for (let i = 0; i + 9 <= vertices.length; i += 9)
      triangles.push({ vertices: [corner(i), corner(i + 3), corner(i + 6)] });
    this.kd = new KDTTree(triangles, MAX_TREE_DEPTH, this.box);
    return this.kd;
  }
}

/**
 * Pairs shared triangles, which stay in their own space, with the placement of one object. The
 * bounds and inverse matrices are valid only after placeBelow.
 */
class PlacedMesh {
  /** In scene space. */
  readonly bounds = new Sphere();
  readonly toLocal = new Matrix4();
  readonly toLocalLinear = new Matrix3();

  constructor(
    readonly object: Plugin,
    readonly triangles: Triangles,
    /** Into the space of the group that holds the baked object. */
    private readonly matrix: Matrix4,
  ) {}

  placeBelow(groupMatrix: Matrix4): void {
    // `world` is toLocal itself, used for the forward matrix first. The bounds must be computed
    // before invert overwrites it.
    const world = this.toLocal.multiplyMatrices(groupMatrix, this.matrix);
    this.triangles.box.getBoundingSphere(this.bounds).applyMatrix4(world);
    this.toLocalLinear.setFromMatrix4(world.invert());
  }
}

/**
 * Finds objects by ray and by distance, in scene space. Each member of a group is baked by itself, so that an
 * animation costs only what it changes.
 */
export class SceneQueries {
  /**
   * Keyed by geometry, so objects that share one also share its tree, and weak, so that the cache
   * doesn't keep it alive.
   */
  private readonly kdtreecache = new WeakMap<BakedShape, Triangles>();
  private readonly bakes = new Map<Plugin, { readonly meshes: PlacedMesh[]; groupMatrix?: Matrix4 }>();
  /**
   * Null means that the list must be collected again.
   */
  private meshes: PlacedMesh[] | null = null;

  constructor(private readonly library: Pick<SceneLibrary, "getAll">) {}

  raycast(origin: Vector3, direction: Vector3): { object: Plugin | null; position: Vector3 | null } {
    let best = Number.MAX_VALUE;
    let nearest: Plugin | null = null;
    // Only the sphere test uses the normalised copy; the caller's direction stays as it is.
    const ray = new Ray(origin, direction.clone().normalize());
    const [start, along] = [new Vector3(), new Vector3()];
    for (const { object, triangles, bounds, toLocal, toLocalLinear } of this.getMeshes()) {
      if (!ray.intersectsSphere(bounds)) continue;
      // The direction isn't normalised, so that the parameters of all meshes compare.
      start.copy(origin).applyMatrix4(toLocal);
      along.copy(direction).applyMatrix3(toLocalLinear);
      // The best parameter so far is the far limit, so later meshes are searched only in front of
      // the nearest hit.
      const { hit, maxParam } = triangles.getKDTree().rayIntersect(start, along, 0, best);
      if (hit && maxParam < best) [best, nearest] = [maxParam, object];
    }
    return { object: nearest, position: nearest && origin.clone().addScaledVector(direction, best) };
  }

  /**
   * Finds only what is closer than maxDistance; otherwise the object is null and the distance is
   * maxDistance.
   */
  proximity(point: Vector3, maxDistance: number): { object: Plugin | null; distance: number } {
    let best = maxDistance;
    let nearest: Plugin | null = null;
    const local = new Vector3();
    for (const { object, triangles, bounds, toLocal, toLocalLinear } of this.getMeshes()) {
      if (bounds.distanceToPoint(point) > best) continue;
      const bound = transformLength(best, toLocalLinear);
      const distance = triangles
        .getKDTree()
        .getDistanceToPoint(local.copy(point).applyMatrix4(toLocal), bound);
      // Goes back to scene units by the ratio used for the bound. In a group scaled by 2, a limit
      // of 40 becomes 20, and a local distance of 15 becomes 30.
      if (distance < bound) [best, nearest] = [(distance * best) / bound, object];
    }
    return { object: nearest, distance: best };
  }

  /** To be called for every object that changes. Its ancestors may be made from it. */
  invalidate(object: Plugin): void {
    this.meshes = null;
    // Bakes of descendants stay; collect places them again if their group's matrix has changed.
    for (let node: Plugin | null = object; node; node = node.parent) this.bakes.delete(node);
  }

  clear(): void {
    this.meshes = null;
    this.bakes.clear();
  }

  private getMeshes(): readonly PlacedMesh[] {
    if (this.meshes) return this.meshes;
    const meshes: PlacedMesh[] = [];
    for (const object of this.library.getAll()) this.collect(object, IDENTITY, meshes);
    this.meshes = meshes;
    return meshes;
  }

  private collect(object: Plugin, groupMatrix: Matrix4, meshes: PlacedMesh[]): void {
    if (!object.isEffectivelyVisible()) return;
    if (object instanceof EmptyObject) {
      // Children get the world matrix of their direct group, so nested groups need no
      // multiplication here.
      for (const child of object.children) this.collect(child, readWorldMatrix(object), meshes);
      return;
    }
    const bake = this.bakes.get(object) ?? { meshes: this.bake(object) };
    this.bakes.set(object, bake);
    // A new bake has no group matrix yet, so it is placed here too. The matrix is cloned so that
    // later changes to the original still show up as a difference.
    if (!bake.groupMatrix?.equals(groupMatrix)) {
      bake.groupMatrix = groupMatrix.clone();
      for (const mesh of bake.meshes) mesh.placeBelow(groupMatrix);
    }
    for (const mesh of bake.meshes) meshes.push(mesh);
  }

  private bake(object: Plugin): PlacedMesh[] {
    const meshes: PlacedMesh[] = [];
    for (const root of object.getBakedGeometries({})) {
      root.forEachChildAndThis((node) => {
        const triangles = node.vGeometry && this.getTriangles(node.vGeometry);
        // The reported object is the node's originalLo, which need not be the object that was
        // baked.
        if (triangles && !triangles.box.isEmpty())
          meshes.push(new PlacedMesh(node.originalLo as Plugin, triangles, node.getMatrixWorld()));
      });
    }
    return meshes;
  }

  private getTriangles(geometry: BakedShape): Triangles {
    let triangles = this.kdtreecache.get(geometry);
    // Also true for a geometry that isn't cached yet, as undefined differs from its revision.
    if (triangles?.revision !== geometry.getRevision()) {
      triangles = new Triangles(geometry);
      this.kdtreecache.set(geometry, triangles);
    }
    return triangles;
  }
}
