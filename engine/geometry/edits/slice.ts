import { type Box3, Vector3, type Vector3Like } from "../../core/math";
import type { Recorder } from "../../core/undoRedo";
import type { Edge } from "../polygonMesh/edge";
import type { Face } from "../polygonMesh/face";
import type { StructuredGeometry } from "../polygonMesh/structuredGeometry";
import type { Vertex } from "../polygonMesh/vertex";
import { getRoundingError, getWeldDistance } from "../polygonMesh/welding/weld";
import { splitEdge, splitFaceBySimplePath } from "./split";

/** A cut nearer than this to an end of its edge goes through that vertex, as a share of what is welded. */
const MERGE_SHARE = 0.1;
const PARALLEL_DOT = 1e-5;

export interface SliceOptions {
  /** A point of the plane. */
  readonly origin: Vector3Like;
  /** Of unit length. */
  readonly normal: Vector3Like;
  /** The edges that may be cut, by default all. Those that are cut are replaced by their halves in the set. */
  readonly edgesToCutSet?: Set<Edge> | null;
  /** Receives the vertices on the cut. */
  readonly outCutVertices?: Vertex[];
  /** Receives the edges along the cut, once for each face that they cross or border. */
  readonly outCutEdges?: Edge[];
}

/** Where the plane crosses an edge. */
interface Split {
  readonly edge: Edge;
  readonly param: number;
  readonly mergeToVertex: Vertex | null;
  /** The edge may not be cut. The split only helps to pair the others of a face. */
  readonly isFake: boolean;
  position: Vector3;
  /** Set once the cut is made. */
  vertex: Vertex | null;
}

/** Cuts a mesh along a plane. Returns false when a face stayed whole because only one of its edges could be cut. */
export function sliceByPlane(
  geometry: StructuredGeometry,
  undoredo: Recorder,
  options: SliceOptions,
): boolean {
  const { origin, edgesToCutSet, outCutVertices, outCutEdges } = options;
  const splits = planSplits(geometry, options);
  for (const split of splits) {
    if (split.isFake) continue;
    const { edge, mergeToVertex } = split;
    const vertex = mergeToVertex ?? splitEdge(geometry, undoredo, edge, split.param);
    split.position = split.vertex = vertex;
    outCutVertices?.push(vertex);
    if (!mergeToVertex && edgesToCutSet?.delete(edge))
      for (const half of vertex.edges) edgesToCutSet.add(half);
  }

  const splitsByFace = new Map<Face, Split[]>();
  for (const split of splits) {
    for (const face of (split.vertex ?? split.edge).faces)
      splitsByFace.set(face, [...(splitsByFace.get(face) ?? []), split]);
  }

  let isComplete = true;
  for (const crossings of splitsByFace.values()) {
    if (crossings.length % 2 === 1) continue;
    const direction = new Vector3().subVectors(crossings[0].position, crossings[1].position);
    const getKey = ({ position }: Split) => new Vector3().subVectors(origin, position).dot(direction);
    crossings.sort((a, b) => getKey(a) - getKey(b));
    for (let i = 0; i < crossings.length; i += 2) {
      const [a, b] = [crossings[i].vertex, crossings[i + 1].vertex];
      if (a && b) {
        const edge = geometry.addEdgeFromVertices(undoredo, a, b)!; // both ends exist
        outCutEdges?.push(edge);
        splitFaceBySimplePath(geometry, undoredo, [a, b]);
      } else if (a || b) {
        isComplete = false;
      }
    }
  }
  return isComplete;
}

function getMergeDistance(box: Box3): number {
  const [weldDistance, roundingError] = [getWeldDistance(box), getRoundingError(box)];
  return weldDistance > roundingError ? MERGE_SHARE * weldDistance : roundingError; // as in a very large mesh
}

/** Returns the crossings in the order of the edges, with one for all edges that cross at a vertex. */
function planSplits(geometry: StructuredGeometry, { origin, normal, edgesToCutSet }: SliceOptions): Split[] {
  const splits: Split[] = [];
  const placesByVertex = new Map<Vertex, number>();
  const offset = new Vector3();
  const mergeDistance = getMergeDistance(geometry.getBoundaryBox());
  for (const edge of geometry.edgesSet) {
    const { start, end } = edge;
    const startHeight = offset.subVectors(start, origin).dot(normal);
    const endHeight = offset.subVectors(end, origin).dot(normal);
    if (Math.sign(startHeight) === Math.sign(endHeight)) continue;
    if (!(Math.abs(edge.getDirection().dot(normal)) >= PARALLEL_DOT)) continue;

    const param = Math.abs(startHeight) / (Math.abs(startHeight) + Math.abs(endHeight));
    const position = new Vector3().lerpVectors(start, end, param);
    const mergeToVertex = [start, end].find((vertex) => vertex.distanceTo(position) < mergeDistance) ?? null;
    const isFake = edgesToCutSet ? !edgesToCutSet.has(edge) : false;
    const place = (mergeToVertex && placesByVertex.get(mergeToVertex)) ?? splits.length;
    if (mergeToVertex) placesByVertex.set(mergeToVertex, place);
    if (place === splits.length || !isFake)
      splits[place] = { edge, param, mergeToVertex, isFake, position, vertex: null };
  }
  return splits;
}
