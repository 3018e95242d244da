/*
 * Evaluates boolean operations on triangle meshes with the manifold-3d library. Leaves are turned
 * into solids, and those that aren't closed are set aside. The base's solids are united into one
 * or more parts, the operands are applied to them in turn, and the parts are read back as meshes
 * with one vertex per corner. An id reserved for each leaf runs through the library and links the
 * triangles of a result to their object. The solids are collected in a list, so that they can be
 * freed together when a call ends.
 */
import loadManifold, { type Manifold, type ManifoldToplevel, type Mesh } from "manifold-3d";
import { Matrix4 } from "../../../core/math";
import type { FlattenedGeometryBake } from "../../../core/model/geometryBake";
import { UV_TYPE } from "../../../geometry/geometry";
import { getLeafGeometry } from "../../piece";
import { expandCorners, indexMesh, VERTEX_SIZE } from "../indexedMesh";
import type { BooleanMesh, BooleanModule, BooleanOperand } from "./booleanModule";
import { type BOOL_OPS, getOperationFromNumber } from "./boolOps";

type Leaves = readonly FlattenedGeometryBake[];

interface Solid {
  readonly leaf: FlattenedGeometryBake;
  readonly solid: Manifold;
}

export async function createBooleanModule(): Promise<BooleanModule> {
  const library = await loadManifold();
  // The library's classes can be used only after `setup`, so it runs once here, before any
  // evaluation.
  library.setup();
  return {
    evalBoolean(base, operands, separateByMaterial, onOpenMesh) {
      const evaluation = new Evaluation(library, onOpenMesh);
      try {
        return evaluation.run(base, operands, separateByMaterial);
      } finally {
        // Runs after a failure too. The garbage collector doesn't free the library's memory, so
        // solids left here would stay there.
        evaluation.dispose();
      }
    },
  };
}

/** One call of the module, and the solids that it holds in the library's memory meanwhile. */
class Evaluation {
  private readonly solids: Manifold[] = [];
  /** By the ids that the library reports for the triangles of a result. */
  private readonly sources = new Map<number, FlattenedGeometryBake>();

  constructor(
    private readonly library: ManifoldToplevel,
    private readonly onOpenMesh?: (leaf: FlattenedGeometryBake) => void,
  ) {}

  run(base: Leaves, operands: readonly BooleanOperand[], separateByMaterial: boolean): BooleanMesh[] {
    const [closedBase, unchanged] = this.separateOpenMeshes(base);
    // When `separateByMaterial` is false, base objects with different material sources stay
    // separate parts, so that each result mesh can take one object as its source. When it is true
    // one part is enough, since the triangles are sorted by source afterwards.
    const isOnePart = separateByMaterial || closedBase.length === 0; // an empty part can still be added to
    const groups = isOnePart ? [closedBase] : groupByMaterialSource(closedBase, ({ leaf }) => leaf);
    let parts = groups.map((solids) => this.unite(solids));
    for (const { geometries, operation: number } of operands) {
      const operation = getOperationFromNumber(number);
      const [closed, open] = this.separateOpenMeshes(geometries);
      // An open operand can't be added as a solid, so a union shows it beside the result. With the
      // other operations it is dropped, and an operand of open meshes alone leaves the parts as
      // they are, even for an intersection.
      if (operation === "UNION") unchanged.push(...open);
      if (closed.length > 0) parts = this.apply(operation, parts, this.unite(closed));
    }
    const meshes = parts.flatMap((part, i) => {
      const mesh = part.getMesh();
      // Run i covers `triVerts` from `runIndex[i]` up to `runIndex[i + 1]`. A leaf can lose all
      // its triangles: with a `runIndex` of 0, 36, 36, 60 only the runs 0 and 2 remain.
      const runs = Array.from(mesh.runOriginalID, (_, run) => run).filter(
        (run) => mesh.runIndex[run] < mesh.runIndex[run + 1],
      );
      if (runs.length === 0) return [];
      if (!separateByMaterial) return [readRuns(mesh, runs, groups[i][0]?.leaf ?? base[0])];
      const getSource = (run: number) => this.sources.get(mesh.runOriginalID[run]) ?? base[0];
      return groupByMaterialSource(runs, getSource).map((own) => readRuns(mesh, own, getSource(own[0])));
    });
    return [...meshes, ...unchanged.map(copyLeaf)];
  }

  dispose(): void {
    for (const solid of this.solids) solid.delete();
  }

  /** What the operand adds becomes a part of the first object. */
  private apply(operation: BOOL_OPS, parts: readonly Manifold[], operand: Manifold): Manifold[] {
    switch (operation) {
      case "UNION":
        // `run` makes sure that there is a first part, since an empty base becomes one empty
        // solid. Adding to a single part keeps the operand from appearing once in each.
        return parts.with(0, this.keep(parts[0].add(operand)));
      case "INTERSECTION":
        return parts.map((part) => this.keep(part.intersect(operand)));
      case "A_MINUS_B":
        return parts.map((part) => this.keep(part.subtract(operand)));
      case "B_MINUS_A":
        return [this.keep(this.library.Manifold.difference([operand, ...parts]))];
    }
  }

  private separateOpenMeshes(leaves: Leaves): [closed: Solid[], open: FlattenedGeometryBake[]] {
    const closed: Solid[] = [];
    const open: FlattenedGeometryBake[] = [];
    for (const leaf of leaves) {
      const solid = this.toSolid(leaf);
      if (solid) {
        closed.push({ leaf, solid });
      } else {
        open.push(leaf);
        this.onOpenMesh?.(leaf);
      }
    }
    return [closed, open];
  }

  private unite(solids: readonly Solid[]): Manifold {
    return this.keep(this.library.Manifold.union(solids.map(({ solid }) => solid)));
  }

  /** Returns null for a mesh that isn't closed. */
  private toSolid(leaf: FlattenedGeometryBake): Manifold | null {
    const { Manifold, Mesh } = this.library;
    const geometry = getLeafGeometry(leaf);
    const { vertices, indices, firstAtPoint } = indexMesh(geometry, leaf.matrix);
    // Vertices at one point that differ in normal or UV are given to the library as one. A cube
    // with flat shading has 24 vertices at 8 points, so 16 are merged into others; otherwise its
    // faces would be loose sheets.
    const copies = firstAtPoint
      .map((_, vertex) => vertex)
      .filter((vertex) => firstAtPoint[vertex] !== vertex);
    const id = Manifold.reserveIDs(1);
    this.sources.set(id, leaf);

    const { triangulations } = geometry;
    // Triangles of one polygon share the number of its first triangle: the polygons [0, 1] and [2,
    // 3] give 0, 0, 2, 2. A triangle in no polygon keeps its own number. `readRuns` joins them
    // again by these numbers.
    const faceID = new Uint32Array(indices.length / 3).map((_, triangle) => triangle);
    for (const polygon of triangulations ?? []) for (const triangle of polygon) faceID[triangle] = polygon[0];

    const mesh = new Mesh({
      numProp: VERTEX_SIZE,
      vertProperties: vertices,
      triVerts: indices,
      mergeFromVert: copies,
      mergeToVert: copies.map((vertex) => firstAtPoint[vertex]),
      runIndex: Uint32Array.of(0, indices.length),
      runOriginalID: Uint32Array.of(id),
      faceID,
    });
    // Imported meshes are often closed by their positions only, and have other vertices on each side of a seam.
    return this.createSolid(mesh) ?? (mesh.merge() ? this.createSolid(mesh) : null);
  }

  private createSolid(mesh: Mesh): Manifold | null {
    try {
      return this.keep(new this.library.Manifold(mesh));
    } catch (error) {
      // Only this code means an open mesh. Other failures end the whole evaluation.
      if ((error as { code?: string }).code === "NotManifold") return null;
      throw error;
    }
  }

  private keep(solid: Manifold): Manifold {
    this.solids.push(solid);
    return solid;
  }
}

function copyLeaf(source: FlattenedGeometryBake): BooleanMesh {
  // A clone, since computing normals would otherwise change the source's geometry. Its vertices
  // aren't transformed, so the leaf's matrix goes along, while `readRuns` returns an identity
  // matrix because `indexMesh` has already applied the leaf's.
  const geometry = getLeafGeometry(source).clone();
  if (!geometry.normals?.length) geometry.computeNormals();
  return {
    positions: geometry.vertices,
    normals: geometry.normals ?? new Float32Array(),
    uvs: geometry.uvs.get(UV_TYPE.TEXCOORD0) ?? new Float32Array(2 * geometry.getVerticesLength()),
    triangulation: geometry.getFullTriangulations(),
    source,
    matrix: source.matrix,
  };
}

/** Groups by object and not by material, since an object can get another one without a new result. */
function groupByMaterialSource<Item>(
  items: readonly Item[],
  getLeaf: (item: Item) => FlattenedGeometryBake,
): Item[][] {
  const groups = new Map<object, Item[]>();
  for (const item of items) {
    const key = getLeaf(item).original.objectWithMaterial;
    // `push` returns the new length, which is at least 1, so only a missing group gives a falsy
    // value and starts one.
    if (!groups.get(key)?.push(item)) groups.set(key, [item]);
  }
  return [...groups.values()];
}

/** A run holds the triangles that come from one leaf. What is left of one of its polygons is a polygon again. */
function readRuns(mesh: Mesh, runs: readonly number[], source: FlattenedGeometryBake): BooleanMesh {
  const { runIndex, triVerts, faceID } = mesh;
  const indices = new Uint32Array(runs.reduce((sum, run) => sum + runIndex[run + 1] - runIndex[run], 0));
  const triangulation: number[][] = [];
  const backsides: [start: number, end: number][] = [];
  let corner = 0;
  for (const run of runs) {
    const [start, end] = [runIndex[run], runIndex[run + 1]];
    indices.set(triVerts.subarray(start, end), corner);
    if (mesh.backside(run)) backsides.push([corner, corner + end - start]);
    const faces = faceID.subarray(start / 3, end / 3);
    // By the ids of the leaf's polygons: how long the list was once each was in it.
    const places = new Uint32Array(faces.reduce((max, face) => Math.max(max, face), 0) + 1);
    for (let i = 0; i < faces.length; i++, corner += 3) {
      // An entry is the polygon's place plus one, so 0 means not met yet. The faces 4, 4, 7 of a
      // first run give the polygons [0, 1] and [2]. The table is new for each run, since two
      // leaves can use the same numbers.
      if (places[faces[i]] > 0) triangulation[places[faces[i]] - 1].push(corner / 3);
      else places[faces[i]] = triangulation.push([corner / 3]);
    }
  }
  // Each corner gets values of its own, in the order of `indices`. So the ranges in `backsides`
  // still fit, and turning a normal can't touch a corner of another run.
  const arrays = expandCorners(mesh.vertProperties, indices);
  // The surface of what was subtracted faces the other way.
  for (const [start, end] of backsides) for (let i = 3 * start; i < 3 * end; i++) arrays.normals[i] *= -1;
  return { ...arrays, triangulation, source, matrix: new Matrix4() };
}
