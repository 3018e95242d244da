/*
 * The constructor does all the work: it lays one quad per strip, then repeatedly subdivides them
 * and puts the border back on the profiles. The edge map ties border edges to strips, and the runs
 * are read from it anew after each subdivision, so it has to hold the new border edges by then.
 * The caller takes `boundaryVertices` to weld the patch to the strips.
 */
import { Vector3 } from "../../core/math";
import { subdivide, subdivideFlat } from "../../geometry/edits/subdivide";
import type { Edge } from "../../geometry/polygonMesh/edge";
import { getVerticesCenter } from "../../geometry/polygonMesh/getVerticesCenter";
import type { StructuredGeometry } from "../../geometry/polygonMesh/structuredGeometry";
import { Vertex } from "../../geometry/polygonMesh/vertex";
import type { BevelShape, StripEnd } from "./beveledEdge";
import { subtract } from "./profiles";

/**
 * Closes three or more strips with quads around a centre, subdivided until the border has the vertices of the profiles.
 * Before each smoothing step the border is moved so that the surface comes out tangent to the strips.
 */
export class CornerPatch {
  /** For each strip the vertices along its profile, without the last, with which the next run starts. */
  boundaryVertices: Vertex[][] = [];
  readonly meshCenter: Vector3;
  private readonly starts: readonly Vertex[];
  /** The strip along which each edge of the border runs. */
  private readonly edgeIndexMap = new Map<Edge, number>();

  /** The strips' profiles follow one another around the vertex. */
  constructor(
    private readonly patch: StructuredGeometry,
    private readonly strips: readonly StripEnd[],
    vertex: Vertex,
    { segments, sharp }: BevelShape,
  ) {
    // Clones, because the originals belong to the working mesh; the corner welds the two together
    // later.
    this.starts = strips.map(({ vertices }) => vertices[0].clone());
    this.meshCenter = getVerticesCenter(this.starts).lerp(vertex, sharp ? 1 : 0.5);
    this.addQuads();
    this.extractBoundaries();
    // The quads already give each run two edges and every step doubles them, so three segments
    // take two steps: 2, 4, 8.
    for (let step = 0; step < segments - 1; step++) {
      if (sharp) subdivideFlat(patch, null, this.edgeIndexMap);
      else {
        this.relocateBoundary(step);
        subdivide(patch, null, { originalEdgeIndexMap: this.edgeIndexMap });
      }
      this.extractBoundaries();
      this.resampleBoundaries(step + 1);
    }
    if (segments === 1) this.resampleBoundaries(0);
  }

  private addQuads(): void {
    const { patch, starts } = this;
    const center = new Vertex().copy(this.meshCenter);
    const middles = this.strips.map(({ near }) => new Vertex().copy(near(0.5)));
    for (const start of starts) patch.addVertex(null, start);
    starts.forEach((start, i) => {
      const previous = this.wrap(i - 1);
      const { edges } = patch.addFaceFromVertices(null, [start, middles[i], center, middles[previous]])!; // a quad
      // The first edge is the first half of this strip's profile; the fourth is the second half of
      // the previous one's.
      this.edgeIndexMap.set(edges[0], i).set(edges[3], previous);
    });
  }

  private wrap(index: number): number {
    return (index + this.strips.length) % this.strips.length;
  }

  private extractBoundaries(): void {
    this.boundaryVertices = this.starts.map((start, index) => {
      const run = [start];
      let last: Edge | undefined;
      // The loop also visits what it pushes, so it walks on to the start of the next strip, which
      // the slice then drops.
      for (const vertex of run) {
        last = vertex.edges.find((edge) => edge !== last && this.edgeIndexMap.get(edge) === index);
        if (last) run.push(last.getOtherVertex(vertex));
      }
      return run.slice(0, -1);
    });
  }

  private resampleBoundaries(step: number): void {
    this.boundaryVertices.forEach((run, i) => {
      // At step 1 a run has four vertices, placed at 0, 1/4, 1/2 and 3/4.
      for (let j = 0; j < run.length; j++) run[j].copy(this.strips[i].near(j / 2 ** (step + 1)));
    });
  }

  /** Along the strip into the corner, and as long as the centre is deep. */
  private getCrossBoundaryDerivative(index: number, parameter: number): Vector3 {
    const { near, far } = this.strips[index];
    const p = Math.max(0, Math.min(1, parameter));
    const point = near(p);
    // The two profiles run in opposite directions, so the point across from `near(1/4)` is
    // `far(3/4)`.
    const direction = subtract(point, far(1 - p)).normalize();
    return direction.multiplyScalar(Math.abs(point.sub(this.meshCenter).dot(direction)));
  }

  private relocateBoundary(step: number): void {
    // Vertices get twice as dense along the border with each step, so the derivatives count half
    // as much: 1, 1/2, 1/4.
    const scale = 2 ** -step;
    const moves = this.boundaryVertices.flatMap((run, i) =>
      run.map((vertex, j) => {
        const isCorner = vertex.edges.length === 2;
        if (isCorner && j > 0) throw new Error("first vertex is assumed to be corner");
        return {
          vertex,
          position: isCorner ? this.relocateCorner(i, scale) : this.relocateSide(i, j, scale),
        };
      }),
    );
    // Moved together at the end, since each new position is computed from the old ones of its
    // neighbours.
    this.patch.positionVertices(null, moves);
  }

  private relocateCorner(i: number, scale: number): Vector3 {
    const before = this.wrap(i - 1);
    // Before the first subdivision a run is just a start and a middle, so the vertex after next is
    // the next strip's start.
    const [vertex, next, afterNext = this.starts[this.wrap(i + 1)]] = this.boundaryVertices[i];
    const [beforePrevious, previous] = this.boundaryVertices[before].slice(-2);
    if (vertex.faces.length !== 1) throw new Error("corner vertex must have exactly one face");
    // The weights of the points add up to 1 (5/2 - 2 + 2/8 + 1/4), so the result moves along with
    // the patch.
    const position = new Vector3()
      .addScaledVector(vertex, 5 / 2)
      .sub(next)
      .sub(previous);
    position.addScaledVector(afterNext, 1 / 8).addScaledVector(beforePrevious, 1 / 8);
    for (const inner of vertex.faces[0].getOtherVertices([vertex, next, previous])) {
      if (!inner.isManifold()) throw new Error("this vertex should be inside");
      position.addScaledVector(inner, 1 / 4);
    }
    const { length } = this.boundaryVertices[i];
    // These add up to 1/2 for each of the two strips, as the weights in `relocateSide` do. The
    // previous strip is read backwards, because its profile ends at this corner.
    [29 / 48, -1 / 12, -1 / 48].forEach((weight, j) => {
      position.addScaledVector(this.getCrossBoundaryDerivative(i, j / length), scale * weight);
      position.addScaledVector(this.getCrossBoundaryDerivative(before, 1 - j / length), scale * weight);
    });
    return position;
  }

  private relocateSide(i: number, j: number, scale: number): Vector3 {
    const { [j]: vertex, length } = this.boundaryVertices[i];
    const position = new Vector3().addScaledVector(vertex, 2);
    for (const edge of vertex.edges) {
      // One inner edge and two border edges take away 1, which leaves a total weight of 1.
      position.addScaledVector(edge.getOtherVertex(vertex), edge.isManifold() ? -1 / 2 : -1 / 4);
    }
    [-1 / 12, 2 / 3, -1 / 12].forEach((weight, k) => {
      position.addScaledVector(this.getCrossBoundaryDerivative(i, (j + k - 1) / length), scale * weight);
    });
    return position;
  }
}
