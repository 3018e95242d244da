/*
 * Turns the arrays of a parsed OBJ model into triangle geometries. `completeFaces` has to run once
 * over the whole model first: it rewrites the model's index arrays in place and appends to its
 * positions, normals and UVs. After that, `createGeometry` can look up a point, a normal and a UV
 * for any corner without checking whether the file gave one.
 */
import { getDefaultFaceUVs } from "../../geometry/defaultFaceUvs";
import { UV_TYPE } from "../../geometry/geometry";
import { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { createValidArrayOfIndices } from "../../geometry/triangleArrays/cornerIndices";
import { getNormal } from "../../geometry/triangulation";
import { gatherFloats, gatherIndices, getPolygonPositions, triangulatePolygons } from "../model/polygons";
import { ABSENT, type ObjModel } from "./objParser";

/** Gives every corner of the model a normal and a UV, and no face the same point or UV twice. */
export function completeFaces(model: ObjModel): void {
  const { starts, positions, points, normals, normalIndices, uvs, uvIndices } = model;
  // Taken before anything is appended: an index past the file's own values stays invalid, even
  // once the growing arrays hold something there.
  const [normalCount, uvCount] = [normals.length / 3, uvs.length / 2];
  // Remembers the last face that used each point, so nothing has to be cleared between faces. It
  // starts at -1 because 0 is a face.
  const lastFaceOfPoint = new Int32Array(positions.length / 3).fill(-1);
  const lastFaceOfUv = new Int32Array(uvCount).fill(-1);

  const areAllBelow = (indices: number[], count: number, face: number) => {
    for (let corner = starts[face]; corner < starts[face + 1]; corner++)
      if (indices[corner] === ABSENT || indices[corner] >= count) return false;
    return true;
  };
  const copyRepeats = (
    indices: number[],
    values: number[],
    width: number,
    lastFaceOf: Int32Array,
    face: number,
  ) => {
    for (let corner = starts[face]; corner < starts[face + 1]; corner++) {
      const index = indices[corner];
      // `push` returns the new length: with 4 points, the copy brings the array to 15 numbers, and
      // 15 / 3 - 1 = 4 is its index. Other faces keep the original.
      if (lastFaceOf[index] === face)
        indices[corner] = values.push(...values.slice(width * index, width * (index + 1))) / width - 1;
      lastFaceOf[index] = face;
    }
  };

  for (let face = 0; face < starts.length - 1; face++) {
    const start = starts[face];
    const end = starts[face + 1];
    // One corner without a usable normal is enough to give the whole face a single flat normal.
    if (!areAllBelow(normalIndices, normalCount, face)) {
      const { x, y, z } = getNormal(getPolygonPositions(model, face));
      const index = normals.push(x, y, z) / 3 - 1;
      for (let corner = start; corner < end; corner++) normalIndices[corner] = index;
    }
    // Default UVs need no search for repeats, as every corner gets a new entry.
    if (areAllBelow(uvIndices, uvCount, face)) copyRepeats(uvIndices, uvs, 2, lastFaceOfUv, face);
    else {
      const defaults = getDefaultFaceUVs(end - start);
      for (let i = 0; i < defaults.length; i++)
        uvIndices[start + i] = uvs.push(defaults[i][0], defaults[i][1]) / 2 - 1;
    }
    copyRepeats(points, positions, 3, lastFaceOfPoint, face);
  }
}

/** The geometry of some faces of a completed model; each face is one polygon group. */
export function createGeometry(model: ObjModel, faces: readonly number[]): QeltBufferGeometry {
  const { corners, triangulations } = triangulatePolygons(model, faces);
  const points = gatherIndices(model.points, corners);
  const uvIndices = gatherIndices(model.uvIndices, corners);
  const geometry = new QeltBufferGeometry();
  geometry.triangulations = triangulations;
  geometry.vertices = gatherFloats(model.positions, points, 3);
  // The vertices are laid out per triangle corner, so a quad has 6; these indices keep track of
  // which corners are the same point.
  geometry.vertexIndices = createValidArrayOfIndices(points);
  geometry.normals = gatherFloats(model.normals, gatherIndices(model.normalIndices, corners), 3);
  geometry.uvs.set(UV_TYPE.TEXCOORD0, gatherFloats(model.uvs, uvIndices, 2));
  geometry.uvIndices.set(UV_TYPE.TEXCOORD0, createValidArrayOfIndices(uvIndices));
  return geometry;
}
