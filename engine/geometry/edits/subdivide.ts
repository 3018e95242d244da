import type { Recorder } from "../../core/undoRedo";
import type { Selection } from "../../scene/selection/selection";
import type { Edge } from "../polygonMesh/edge";
import type { Face } from "../polygonMesh/face";
import type { NewFace, StructuredGeometry } from "../polygonMesh/structuredGeometry";
import type { VertexPosition } from "../polygonMesh/structuredGeometryTemplate";
import type { Vertex } from "../polygonMesh/vertex";
import { getEdgesFromVertices, getFacesFromEdges, getFacesFromVertices } from "../tools/impliedElements";
import { CatmullClarkPoints, createMeanVertex } from "./catmullClarkPoints";
import { mapFaceUvs } from "./faceUvs";
import { splitEdge } from "./split";
import { postprocess, preprocess, type Region } from "./subdivideSelection";

export interface SubdivideOptions {
  /** The number of passes; at least one runs. */
  readonly subs?: number;
  /** Afterwards it names the refined region. Without one, the first pass leaves the vertices on open borders in place. */
  readonly selection?: Selection | null;
  /** An edge stays a crease for as many passes as its sharpness says. */
  readonly edgeSharpnessMap?: ReadonlyMap<Edge, number> | null;
  /** Values that pass from edges to their halves. Changed in place. */
  readonly originalEdgeIndexMap?: Map<Edge, number> | null;
  /** Values that pass from faces to their quads. Changed in place. */
  readonly originalFaceIndexMap?: Map<Face, number> | null;
}

/** What a pass made. */
interface Refinement {
  readonly points: CatmullClarkPoints;
  readonly edges: Edge[];
  readonly faces: Face[];
  readonly edgeSharpnessMap: Map<Edge, number> | null;
}

/** Catmull-Clark subdivision. UVs are split, not smoothed. When it throws, the mesh is unchanged. */
export function subdivide(
  geometry: StructuredGeometry,
  undoredo: Recorder = null,
  options: SubdivideOptions = {},
): void {
  const { subs = 1, selection } = options;
  let { edgeSharpnessMap } = options;
  let vertices = [...(selection?.getVertices() ?? geometry.verticesSet)];
  let edges = [...(selection?.getEdges() ?? [])];
  let faces = [...(selection?.getFaces() ?? [])];

  for (let pass = 0; pass === 0 || pass < subs; pass++) {
    const isWhole = pass === 0 && !selection;
    const region = isWhole
      ? { vertices, edges: geometry.edgesSet, faces: geometry.facesSet }
      : completeRegion(new Set(vertices), new Set(edges), new Set(faces));
    for (const face of region.faces) {
      if (face.edges.length !== face.vertices.length)
        throw new Error("Incorrect mesh topology, unable to subdivide");
    }
    const prepared = isWhole ? null : preprocess(geometry, undoredo, region);
    const result = refine(geometry, undoredo, prepared ?? region, { ...options, edgeSharpnessMap }, isWhole);
    if (isWhole && subs <= 1) return; // the rest only tracks the region
    const { edgePoints, facePoints } = result.points;
    vertices = vertices.concat(edgePoints.points, facePoints.points);
    ({ edges, faces, edgeSharpnessMap } = result);

    const replacedFaces = prepared && postprocess(prepared, geometry, undoredo, edgePoints);
    if (!replacedFaces?.size) continue;
    const welded = new Set(faces);
    for (const [face, pieces] of replacedFaces) {
      if (welded.delete(face)) for (const piece of pieces) if (piece) welded.add(piece);
    }
    faces = [...welded];
    edges = edges.filter((edge) => geometry.edgesSet.has(edge));
  }

  if (!selection) return;
  selection.clearFaces();
  selection.clearEdges();
  selection.addVertices(vertices);
  selection.addEdges(edges);
  selection.addFaces(faces);
}

/** Returns the elements with all that they imply, in the order in which a selection lists them. */
function completeRegion(vertices: Set<Vertex>, edges: Set<Edge>, faces: Set<Face>): Region {
  const impliedFaces = [getFacesFromVertices(vertices), getFacesFromEdges(edges)];
  const impliedEdges = getEdgesFromVertices(vertices);
  for (const { start, end } of edges) vertices.add(start).add(end);
  for (const edge of impliedEdges) edges.add(edge);
  for (const face of faces) {
    for (const vertex of face.vertices) vertices.add(vertex);
    for (const edge of face.edges) edges.add(edge);
  }
  for (const implied of impliedFaces) for (const face of implied) faces.add(face);
  return { vertices, edges, faces };
}

/** Runs one pass. With `keepVertexOrder` the old vertices come before the new ones in the mesh. */
function refine(
  geometry: StructuredGeometry,
  undoredo: Recorder,
  region: Region,
  { edgeSharpnessMap = null, originalEdgeIndexMap, originalFaceIndexMap }: SubdivideOptions,
  keepVertexOrder: boolean,
): Refinement {
  const points = new CatmullClarkPoints(region, edgeSharpnessMap);
  const { edgePoints, facePoints } = points;
  const moves: VertexPosition[] = [];
  const meanSharpness = new Map<Vertex, number>();
  for (const vertex of region.vertices) {
    const position = points.getVertexPoint(vertex);
    if (position) moves.push({ vertex, position });
    if (edgeSharpnessMap) meanSharpness.set(vertex, points.getMeanSharpness(vertex.edges));
  }
  geometry.positionVertices(undoredo, moves);

  // A removed face keeps its corners and edges, but not its UVs.
  const oldUvs = new Map<Face, NewFace["uvs"]>();
  for (const face of facePoints.elements) {
    if (geometry.hasUVs())
      oldUvs.set(
        face,
        mapFaceUvs(face, (uvs) => [...uvs]),
      );
    geometry.removeFace(undoredo, face);
  }
  for (const edge of edgePoints.elements) geometry.removeEdge(undoredo, edge);
  for (const vertices of [keepVertexOrder ? region.vertices : [], edgePoints.points, facePoints.points]) {
    for (const vertex of vertices) geometry.addVertex(undoredo, vertex);
  }

  const result: Refinement = {
    points,
    edges: [],
    faces: [],
    edgeSharpnessMap: edgeSharpnessMap && new Map(),
  };
  edgePoints.forEach((edge, point) => {
    const halves = [edge.start, edge.end].map((end) => geometry.addEdgeFromVertices(undoredo, end, point)!);
    for (const half of halves) {
      result.edges.push(half);
      if (!result.edgeSharpnessMap) continue;
      const around = meanSharpness.get(half.start) ?? 0;
      result.edgeSharpnessMap.set(half, Math.max((around + 3 * points.getSharpness(edge)) / 4 - 1, 0));
    }
    passOn(originalEdgeIndexMap, edge, halves);
  });

  const faceIndices = new Map(originalFaceIndexMap);
  originalFaceIndexMap?.clear();
  facePoints.forEach((face, center) => {
    const sides = face.edges.map((edge) => edgePoints.get(edge)!); // a region holds the edges of its faces
    const index = faceIndices.get(face);
    const uvSets = oldUvs.get(face);
    face.vertices.forEach((vertex, corner) => {
      const quad = geometry.addFaceFromVertices(
        undoredo,
        [vertex, sides[corner], center, sides.at(corner - 1)!],
        null,
        false,
      )!;
      result.faces.push(quad);
      if (index !== undefined) originalFaceIndexMap?.set(quad, index);
      if (!uvSets) return;
      for (const [type, uvs] of uvSets) {
        const uvFace = geometry
          .getTextureGeometry(type)
          ?.addFaceFromVertices(undoredo, faceToUVface(uvs, corner), null, false);
        geometry.associateFaces(undoredo, quad, uvFace ?? null, type);
      }
    });
  });
  return result;
}

/** Returns four new UV vertices for the quad at one corner of a face. */
export function faceToUVface(uvs: readonly Vertex[], corner: number): Vertex[] {
  const [previous, own, next] = [uvs.at(corner - 1)!, uvs[corner], uvs[(corner + 1) % uvs.length]];
  return [
    own.clone(),
    createMeanVertex([own, next]),
    createMeanVertex(uvs),
    createMeanVertex([own, previous]),
  ];
}

function passOn(indices: Map<Edge, number> | null | undefined, edge: Edge, halves: readonly Edge[]): void {
  const index = indices?.get(edge);
  if (!indices || index === undefined) return;
  indices.delete(edge);
  for (const half of halves) indices.set(half, index);
}

/** Splits every face into quads without moving anything. The UVs are lost. */
export function subdivideFlat(
  geometry: StructuredGeometry,
  undoredo: Recorder = null,
  originalEdgeIndexMap: Map<Edge, number> | null = null,
): void {
  const addMean = (vertices: readonly Vertex[]) => {
    const mean = createMeanVertex(vertices);
    geometry.addVertex(undoredo, mean);
    return mean;
  };
  const middles = new Map(Array.from(geometry.edgesSet, (edge) => [edge, addMean([edge.start, edge.end])]));
  const quads = [...geometry.facesSet].flatMap(({ vertices, edges }) => {
    const center = addMean(vertices);
    return edges.map((edge, i) => {
      const next = (i + 1) % edges.length;
      return [middles.get(edge)!, vertices[next], middles.get(edges[next])!, center];
    });
  });
  for (const face of geometry.facesSet) geometry.removeFace(undoredo, face);
  for (const [edge, middle] of middles) {
    splitEdge(geometry, undoredo, edge, 0.5, middle);
    passOn(originalEdgeIndexMap, edge, middle.edges);
  }
  for (const corners of quads) geometry.addFaceFromVertices(undoredo, corners);
}
