import { Color, Vector3 } from "../../core/math";
import { UV_TYPE } from "../../geometry/geometry";
import type { StructuredGeometry } from "../../geometry/polygonMesh/structuredGeometry";
import { makeMesh } from "../../geometry/testing/testMeshes";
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
  return makeMesh(
    [
      [-half, -half],
      [half, -half],
      [half, half],
      [-half, half],
    ],
    [[0, 1, 2, 3]],
  );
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

/** Moves all of a geometry along x at weight 1. */
export function withMorphTarget(geometry: QeltBufferGeometry, x: number): QeltBufferGeometry {
  geometry.morphTargets = [{ positions: geometry.vertices.map((_, i) => (i % 3 === 0 ? x : 0)) }];
  return geometry;
}

/** Binds all of a geometry to its first joint. */
export function withSkin(geometry: QeltBufferGeometry): QeltBufferGeometry {
  geometry.joints = new Uint16Array(4 * geometry.getVerticesLength());
  geometry.jointWeights = Float32Array.from(geometry.joints, (_, i) => (i % 4 === 0 ? 1 : 0));
  return geometry;
}

export const RED = [255, 0, 0, 255];
export const GREEN = [0, 255, 0, 255];
export const BLUE = [0, 0, 255, 255];
export const BLACK = [0, 0, 0, 255];
export const WHITE = [255, 255, 255, 255];
