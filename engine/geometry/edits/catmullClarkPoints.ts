/*
 * Works out the positions for one pass of Catmull-Clark subdivision without touching the mesh.
 * Face points are means of corners, edge points build on them, and the new places of old vertices
 * use the neighbours and the face points. Elements outside the region have no point, which is how
 * the border of the region is recognised. Sharpness pulls the result from the smooth rule towards
 * the crease rule.
 */
import { Vector3 } from "../../core/math";
import { clamp01 } from "../../core/math/scalars";
import type { Edge } from "../polygonMesh/edge";
import type { Face } from "../polygonMesh/face";
import { Vertex } from "../polygonMesh/vertex";
import { ElementPoints } from "./elementPoints";
import type { Region } from "./subdivideSelection";

/** A new vertex at the mean of some others. */
export function createMeanVertex(vertices: readonly Vertex[]): Vertex {
  const mean = new Vertex();
  for (const vertex of vertices) mean.add(vertex);
  return mean.divideScalar(vertices.length);
}

/**
 * Scratch vector for edge centres; each result is used up before the next one overwrites it.
 */
const middle = new Vector3();

/** Where one pass of Catmull-Clark subdivision puts the vertices. Nothing is in the mesh yet, and nothing has moved. */
export class CatmullClarkPoints {
  readonly facePoints: ElementPoints<Face>;
  readonly edgePoints: ElementPoints<Edge>;

  constructor(
    { edges, faces }: Region,
    private readonly sharpness: ReadonlyMap<Edge, number> | null,
  ) {
    this.facePoints = new ElementPoints(faces, (face) => createMeanVertex(face.vertices));
    // Comes after the face points, because `createEdgePoint` reads them.
    this.edgePoints = new ElementPoints(edges, (edge) => this.createEdgePoint(edge));
  }

  getSharpness(edge: Edge): number {
    return this.sharpness?.get(edge) ?? 0;
  }

  getMeanSharpness(edges: readonly Edge[]): number {
    // No edges give 0 / 0, and `|| 0` turns that NaN into 0.
    return edges.reduce((sum, edge) => sum + this.getSharpness(edge), 0) / edges.length || 0;
  }

  private createEdgePoint(edge: Edge): Vertex {
    const { start, end, faces } = edge;
    const point = new Vertex().addVectors(start, end);
    // An edge without exactly two faces in the region gets its plain midpoint.
    const first = faces.length === 2 && this.facePoints.get(faces[0]);
    const second = first && this.facePoints.get(faces[1]);
    if (!first || !second) return point.divideScalar(2);
    // Sharpness above 1 acts as 1 here; 0.25 moves the smooth point a quarter of the way to the
    // midpoint.
    const sharpness = clamp01(this.getSharpness(edge));
    if (sharpness === 1) return point.divideScalar(2);
    return point.add(first).add(second).divideScalar(4).lerp(edge.getCenter(middle), sharpness);
  }

  /** Returns where an old vertex goes; null when it stays. */
  getVertexPoint(vertex: Vertex): Vector3 | null {
    const edges = vertex.edges.filter((edge) => this.edgePoints.has(edge));
    const faces = vertex.faces.filter((face) => this.facePoints.has(face));
    const creases = edges.filter((edge) => this.getSharpness(edge) > 0);
    const sharpness = this.getMeanSharpness(creases);
    const isCorner = creases.length >= 3 && sharpness >= 1;
    const isInterior = edges.length > 0 && edges.length === faces.length && !isCorner;
    if (!isInterior && edges.length === vertex.edges.length) return null;

    if (creases.length >= 2 && sharpness >= 1) {
      const [a, b] = creases.map((edge) => edge.getOtherVertex(vertex));
      // The weights are 6, 1 and 1 of 8: with the vertex at 0 and neighbours at 8 and 0, it moves
      // to 1.
      return new Vector3().addScaledVector(vertex, 6).add(a).add(b).divideScalar(8);
    }
    const smooth = isInterior ? this.getInteriorPoint(vertex, edges, faces) : this.getOpenPoint(vertex);
    return creases.length >= 2 ? smooth.lerp(vertex, sharpness) : smooth;
  }

  private getInteriorPoint(vertex: Vertex, edges: readonly Edge[], faces: readonly Face[]): Vector3 {
    const n = edges.length;
    const sum = new Vector3();
    for (const edge of edges) sum.add(edge.getOtherVertex(vertex));
    for (const face of faces) sum.add(this.facePoints.get(face)!); // only faces that have one are passed
    // The weights add up to 1. With n = 4, each neighbour and face point counts 1/16 and the
    // vertex itself 1/2.
    return sum.divideScalar(n * n).addScaledVector(vertex, (n - 2) / n);
  }

  /** On a border of the mesh or of the region, a vertex follows only the edges along that border. */
  private getOpenPoint(vertex: Vertex): Vector3 {
    const openEdges = vertex.edges.filter(
      ({ faces }) => faces.length < 2 || this.facePoints.has(faces[0]) !== this.facePoints.has(faces[1]),
    );
    // With two open edges this equals the crease weights 6, 1 and 1 of 8; with none, the vertex
    // keeps its position.
    const sum = new Vector3().addScaledVector(vertex, 2);
    for (const edge of openEdges) sum.add(edge.getCenter(middle));
    return sum.divideScalar(2 + openEdges.length);
  }
}
