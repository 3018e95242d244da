/*
 * Builds the new mesh from clones, so it shares no vertices with the source. A clone of the
 * selection is completed first; then its vertices, edges and faces are added in that order, all
 * through one copier that keeps shared corners shared. The map from old faces to new ones then
 * drives the UV pass, which gives the new mesh a texture geometry for each one of the source.
 */
import type { Selection } from "../../scene/selection/selection";
import type { Face } from "../polygonMesh/face";
import { StructuredGeometry } from "../polygonMesh/structuredGeometry";
import { TextureGeometry } from "../polygonMesh/textureGeometry";
import type { Vertex } from "../polygonMesh/vertex";

/** Returns a new mesh of the selected part, with its normals and UVs. A selection of one kind brings what it implies. */
export function getSplitSelectionGeometry(
  source: StructuredGeometry,
  selection: Selection,
): StructuredGeometry {
  // Completing adds elements, so it works on a clone and the caller's selection stays as it was.
  const part = completeSelection(selection.clone());
  const mesh = new StructuredGeometry();
  const getCopy = createCopier();
  for (const vertex of part.getAllVertices()) mesh.addVertex(null, getCopy(vertex));
  for (const { start, end } of part.getEdges()) mesh.addEdgeFromVertices(null, getCopy(start), getCopy(end));
  const faceCopies = new Map<Face, Face | null>();
  for (const face of part.getFaces())
    faceCopies.set(face, mesh.addFaceFromVertices(null, face.vertices.map(getCopy), face.normals));

  source.forEachTextureGeometry((_, type) => {
    const uvMesh = new TextureGeometry();
    mesh.atomicAddTextureGeometry(type, uvMesh);
    // UV vertices get a copier for each set: faces that share one still do, and seams stay split.
    const getUvCopy = createCopier();
    for (const [face, copy] of faceCopies) {
      const uvs = face.getAssociatedFace(type)?.vertices;
      if (uvs) mesh.associateFaces(null, copy, uvMesh.addFaceFromVertices(null, uvs.map(getUvCopy)), type);
    }
  });
  return mesh;
}

function completeSelection(selection: Selection): Selection {
  const [vertices, edges, faces] = [
    selection.getVertices().size,
    selection.getEdges().size,
    selection.getFaces().size,
  ];
  // A mixed selection matches no branch and stays as it is: with 3 vertices and 1 edge, edges +
  // faces is 1 and vertices + faces is 3.
  if (vertices > 0 && edges + faces === 0) {
    selection.addEdges(selection.getEdgesFromVertices());
    // Reads the edges added just before, so the order matters.
    selection.addFaces(selection.getFacesFromEdges());
  } else if (edges > 0 && vertices + faces === 0) {
    selection.addVertices(selection.getVerticesFromEdges());
    selection.addFaces(selection.getFacesFromEdges());
  } else if (faces > 0 && vertices + edges === 0) {
    selection.addVertices(selection.getVerticesFromFaces());
    selection.addEdges(selection.getEdgesFromFaces());
  }
  return selection;
}

/** Returns a function that copies each vertex once. */
function createCopier(): (vertex: Vertex) => Vertex {
  // Two triangles with a common edge ask for 6 corners and get 4 copies.
  const copies = new Map<Vertex, Vertex>();
  return (vertex) => {
    const copy = copies.get(vertex) ?? vertex.clone();
    copies.set(vertex, copy);
    return copy;
  };
}
