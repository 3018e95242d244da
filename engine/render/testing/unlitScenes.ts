import { Color, Vector3 } from "../../core/math";
import { UV_TYPE } from "../../geometry/geometry";
import { StructuredGeometry } from "../../geometry/polygonMesh/structuredGeometry";
import { Vertex } from "../../geometry/polygonMesh/vertex";
import { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { MaterialFlatColor } from "../../materials/materialFlatColor";
import type { RendererBase } from "../rendererBase";
import { type Point, TestStage } from "./testRenderer";

/** A square in the plane z = 0 that faces up, as two triangles. */
export function square(half: number): QeltBufferGeometry {
  const corners = [
    [0, 0],
    [1, 0],
    [1, 1],
    [0, 0],
    [1, 1],
    [0, 1],
  ];
  const geometry = new QeltBufferGeometry();
  geometry.vertices = Float32Array.from(
    corners.flatMap(([u, v]) => [(2 * u - 1) * half, (2 * v - 1) * half, 0]),
  );
  geometry.normals = Float32Array.from(corners.flatMap(() => [0, 0, 1]));
  geometry.uvs.set(UV_TYPE.TEXCOORD0, Float32Array.from(corners.flat()));
  return geometry;
}

/** The same as one polygon. */
export function polygonSquare(half: number): StructuredGeometry {
  const mesh = new StructuredGeometry();
  mesh.addFaceFromVertices(
    [
      [-1, -1],
      [1, -1],
      [1, 1],
      [-1, 1],
    ].map(([x, y]) => mesh.addVertex(new Vertex(x * half, y * half, 0))),
  );
  return mesh;
}

export function flat(color: Point, opacity = 1): MaterialFlatColor {
  return new MaterialFlatColor(new Vector3(...color), opacity);
}

/** 64 x 64 pixels of one unit each on black, seen from above: pixel (32, 32) has its lower left corner at the origin. */
export function createFlatStage(renderer: RendererBase): TestStage {
  const stage = new TestStage(renderer).lookAt([0, 0, 500], [0, 0, 0], { halfHeight: 32 });
  stage.settings.background.backgroundColor = new Color(0, 0, 0);
  return stage;
}

/** The byte that shows an amount of light. */
export const toByte = (light: number): number => Math.round(255 * light ** (1 / 2.2));
