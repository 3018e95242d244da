import { UV_TYPE } from "../geometry";
import { Edge } from "./edge";
import type { Face } from "./face";
import { associateFaces } from "./faceAssociation";
import type { StructuredGeometry } from "./structuredGeometry";
import type { StructuredGeometryTemplate } from "./structuredGeometryTemplate";
import type { TextureGeometry } from "./textureGeometry";
import type { Vertex } from "./vertex";

/** A copy of every element of a mesh, by its original and in the mesh's order. The copies are in no mesh yet. */
export class GeometryElementsCopyMaps {
  readonly vertexMap = new Map<Vertex, Vertex>();
  readonly edgeMap = new Map<Edge, Edge>();
  readonly faceMap = new Map<Face, Face>();

  constructor(source: StructuredGeometryTemplate) {
    const { vertexMap, edgeMap, faceMap } = this;
    for (const vertex of source.verticesSet) vertexMap.set(vertex, vertex.clone());
    for (const edge of source.edgesSet) {
      edgeMap.set(edge, new Edge(vertexMap.get(edge.start)!, vertexMap.get(edge.end)!));
    }
    for (const face of source.facesSet) {
      const copy = face.cloneOnto(face.vertices.map((vertex) => vertexMap.get(vertex)!));
      copy.edges = face.edges.map((edge) => edgeMap.get(edge)!);
      faceMap.set(face, copy);
    }
  }
}

/** The copies of a UV mesh; its faces refer to the same mesh faces, which still refer to the original. */
export class TextureGeometryCopyMaps {
  readonly elements: GeometryElementsCopyMaps;

  constructor(source: TextureGeometry) {
    this.elements = new GeometryElementsCopyMaps(source);
    for (const [face, copy] of this.elements.faceMap) {
      const meshFace = face.getAssociatedFace(UV_TYPE.STRUCTURED);
      if (meshFace) copy.setAssociatedFace(UV_TYPE.STRUCTURED, meshFace);
    }
  }
}

/** The copies of a polygon mesh and of its UV meshes, whose faces are associated with each other. */
export class StructuredGeometryCopyMaps {
  readonly elements: GeometryElementsCopyMaps;
  readonly textureElementsMap = new Map<UV_TYPE, GeometryElementsCopyMaps>();

  constructor(source: StructuredGeometry) {
    this.elements = new GeometryElementsCopyMaps(source);
    source.forEachTextureGeometry((textureGeometry, type) => {
      const textureElements = new GeometryElementsCopyMaps(textureGeometry);
      this.textureElementsMap.set(type, textureElements);
      for (const [face, copy] of this.elements.faceMap) {
        const uvFace = face.getAssociatedFace(type);
        const uvCopy = uvFace && textureElements.faceMap.get(uvFace);
        if (uvCopy) associateFaces(copy, uvCopy, type);
      }
    });
  }
}
