/*
 * Builds a small roof whose sides and gable first have points of their own, merges the points that
 * meet, and checks the arrays that come out. Each point's u is its own number, so the UVs of the
 * result tell which draft point every corner came from. One test looks at the merged topology, one
 * at both sets of corner rules, and one at a draft without any merging.
 */
import { expect, it } from "vitest";
import { Vector3 } from "../../core/math";
import { UV_TYPE } from "../geometry";
import { type CornerRules, MeshDraft } from "./meshDraft";

const LEFT = new Vector3(-1, 0, 0);
const RIGHT = new Vector3(1, 0, 0);
const FRONT = new Vector3(0, -1, 0);

/** The left and right side of a roof and its gable, each with points of its own, whose numbers are their u. */
function draftRoof(): MeshDraft {
  const draft = new MeshDraft(11, 5);
  const points: [normal: Vector3, x: number, y: number, z: number][] = [
    [LEFT, -1, 0, 0],
    [LEFT, 0, 0, 1],
    [LEFT, 0, 1, 1],
    [LEFT, -1, 1, 0],
    [RIGHT, 0, 0, 1],
    [RIGHT, 1, 0, 0],
    [RIGHT, 1, 1, 0],
    [RIGHT, 0, 1, 1],
    [FRONT, 0, 0, 1],
    [FRONT, -1, 0, 0],
    [FRONT, 1, 0, 0],
  ];
  points.forEach(([normal, x, y, z], i) => {
    draft.addPoint(new Vector3(x, y, z), normal, i, 0);
  });
  draft.addQuad(4, 5, 6, 7);
  draft.addQuad(0, 1, 2, 3);
  draft.addTriangle(8, 9, 10);
  return draft;
}

function buildRoof(rules: CornerRules) {
  const draft = draftRoof();
  draft.mergePoint(4, 1);
  draft.mergePoint(7, 2);
  // Point 4 is already merged into 1, so this makes a chain of two steps that has to be followed
  // to its end.
  draft.mergePoint(8, 4); // and so into 1
  draft.mergePoint(9, 0);
  draft.mergePoint(10, 5);
  // Only this UV is joined, so that compact ids show it: 8 takes id 0 from 4, while 9 and 10 get
  // new ids.
  draft.mergeUv(8, 4);
  return draft.createGeometry(rules, true);
}

it("joins the corners at one place and leaves their UVs apart", () => {
  const geometry = buildRoof({ normals: "own", uvIds: "raw" });
  // Vertices count by first appearance: points 4, 5, 6 become 1, 5, 6 and then 0, 1, 2.
  expect([...geometry.vertexIndices!]).toEqual([0, 1, 2, 0, 2, 3, 4, 0, 3, 4, 3, 5, 0, 4, 1]);
  expect(geometry.triangulations).toEqual([[0, 1], [2, 3], [4]]);
  // Twelve corners of three numbers come before the gable, whose corners lie at points 1, 0 and 5.
  expect([...geometry.vertices.subarray(36)]).toEqual([0, 0, 1, -1, 0, 0, 1, 0, 0]);
  const us = geometry.uvs.get(UV_TYPE.TEXCOORD0)!.filter((_, i) => i % 2 === 0);
  expect([...us]).toEqual([4, 5, 6, 4, 6, 7, 0, 1, 2, 0, 2, 3, 8, 9, 10]);
});

it.each<[CornerRules, normalX: number[], uvIds: number[]]>([
  [{ normals: "own", uvIds: "raw" }, [1, 1, 1, 0, 0, 0], [4, 5, 6, 8, 9, 10]],
  [{ normals: "merged", uvIds: "compact" }, [-1, 1, 1, -1, -1, 1], [0, 1, 2, 0, 8, 9]],
])("gives corners normals and UV ids by the rules %o", (rules, normalX, uvIds) => {
  const { normals, uvIndices } = buildRoof(rules);
  const ends = [0, 1, 2, 12, 13, 14]; // the corners of the first and the last triangle
  expect(ends.map((corner) => normals![3 * corner] + 0)).toEqual(normalX);
  expect(ends.map((corner) => uvIndices.get(UV_TYPE.TEXCOORD0)![corner])).toEqual(uvIds);
});

it("keeps the numbers of points where none are merged, and makes UVs only when asked", () => {
  const geometry = draftRoof().createGeometry({ normals: "own", uvIds: "raw" }, false);
  expect([...geometry.vertexIndices!]).toEqual([4, 5, 6, 4, 6, 7, 0, 1, 2, 0, 2, 3, 8, 9, 10]);
  expect([geometry.uvs.size, geometry.uvIndices.size]).toEqual([0, 0]);
});
