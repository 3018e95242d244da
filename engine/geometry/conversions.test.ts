/*
 * Checks the two conversions between triangle arrays and polygon meshes, first each way alone and
 * then as round trips. Small hand-made geometries go in, and the counts, corner order, UVs,
 * normals or surface area that come out are compared. In between, a seeded loop sends malformed
 * arrays through the whole chain, where getting to the end without an exception is the main
 * demand. The tests share only helpers without state, so their order doesn't matter.
 */
import { describe, expect, it, vi } from "vitest";
import { MersenneTwister } from "../core/math/mersenneTwister";
import { bufferGeometryToStructured, structuredGeometryToBuffer } from "./conversions";
import { UV_TYPE } from "./geometry";
import { StructuredGeometry } from "./polygonMesh/structuredGeometry";
import { TextureGeometry } from "./polygonMesh/textureGeometry";
import { Vertex } from "./polygonMesh/vertex";
import { removeFacesWithZeroSurfaceAreaFromStructuredGeometry } from "./polygonMesh/welding/weld";
import { makeCube, makeGeometry, makeSquare } from "./testing/testGeometries";
import { QeltBufferGeometry } from "./triangleArrays/bufferGeometry";

const { TEXCOORD0, TEXCOORD1 } = UV_TYPE;

/**
 * Rounding hides float error, and the added 0 turns -0 into 0, which `toEqual` tells apart:
 * -0.000001 rounds to -0 and comes out as 0. A missing array gives an empty list.
 */
const rounded = (values: Iterable<number> | null | undefined) =>
  Array.from(values ?? [], (value) => Math.round(value * 1e5) / 1e5 + 0);

const cornersOf = (sg: StructuredGeometry) =>
  Array.from(sg.facesSet, (face) => face.vertices.map(({ x, y, z }) => [x, y, z]));

/** A regular polygon in the XY plane as a fan around its first corner, or around its centre. */
function makePolygon(count: number, hasCenter = false): QeltBufferGeometry {
  const points = Array.from({ length: count }, (_, i) => {
    const angle = (2 * Math.PI * i) / count;
    return [Math.cos(angle), Math.sin(angle), 0] as const;
  });
  // Five corners give the fan 0 1 2, 0 2 3, 0 3 4. With a centre they give five triangles, 5 0 1
  // to 5 4 0, where the modulo closes the ring. Index `count` is the origin, which is appended in
  // both cases but goes unused in the plain fan.
  const fan = hasCenter
    ? points.flatMap((_, i) => [count, i, (i + 1) % count])
    : points.slice(2).flatMap((_, i) => [0, i + 1, i + 2]);
  const triangles = Array.from({ length: fan.length / 3 }, (_, triangle) => triangle);
  return makeGeometry([...points, [0, 0, 0]], fan, [triangles]);
}

describe("triangle arrays as a polygon mesh", () => {
  it("have one face per polygon group, with UV faces, normals and the id that is asked for", () => {
    const cube = makeCube();
    cube.computeNormals();
    cube.computeDefaultUvs(TEXCOORD0);
    cube.computeDefaultUvs(TEXCOORD1);
    const sg = bufferGeometryToStructured(cube, "kept");
    // The twelve edges are the sides of the cube alone; the diagonals of its six squares would
    // make it 18.
    expect([sg.databaseId, sg.getStats()]).toEqual(["kept", { vertexCount: 8, edgeCount: 12, faceCount: 6 }]);
    // The mesh starts at the revision of the arrays, and adding elements has to move it on.
    expect(sg.getRevision()).toBeGreaterThan(cube.getRevision());
    for (const face of sg.facesSet) {
      const normal = face.getNormal();
      for (const corner of face.normals) expect(corner.distanceTo(normal)).toBeLessThan(1e-6);
      for (const type of [TEXCOORD0, TEXCOORD1]) {
        const uvs = face.getAssociatedFace(type)?.vertices.map(({ x, y, z }) => [x, y, z]);
        expect(uvs).toEqual([
          [0, 0, 0],
          [1, 0, 0],
          [1, 1, 0],
          [0, 1, 0],
        ]);
      }
    }
  });

  it("gain vertex ids when they have none, and share corners at equal positions", () => {
    const square = makeSquare();
    // Without groups each triangle becomes a face, so the diagonal counts as the fifth edge.
    square.triangulations = null;
    square.vertexIndices = null;
    // Read before the conversion, which writes the new vertex ids into the arrays it is given.
    // That must not raise their revision.
    const { revision } = square;
    const sg = bufferGeometryToStructured(square);
    expect(sg.getStats()).toEqual({ vertexCount: 4, edgeCount: 5, faceCount: 2 });
    expect([square.hasVertexIndices(), square.revision]).toEqual([true, revision]);
  });

  it("keep the inner point of a polygon as a loose vertex", () => {
    // A vertex is added for each distinct index before a face is made, so the centre is in the
    // mesh although the outline passes it by.
    const sg = bufferGeometryToStructured(makePolygon(5, true));
    expect(sg.getStats()).toEqual({ vertexCount: 6, edgeCount: 5, faceCount: 1 });
  });

  it("take the normals of a polygon's last corner at each vertex", () => {
    const square = makeSquare();
    // Corner k gets the normal (k, k, k), so x tells which corner a normal came from. Two of the
    // vertices have two corners each, and there the later corners 3 and 4 win over 0 and 2.
    square.normals = Float32Array.from({ length: 18 }, (_, i) => Math.floor(i / 3));
    const [face] = bufferGeometryToStructured(square).facesSet;
    expect(face.normals.map(({ x }) => x)).toEqual([3, 1, 4, 5]);
  });

  // Eight triangles join the outer square 0 to 3 to the inner square 4 to 7, which stays open, so
  // the border is two loops.
  const ring = [...[0, 1, 5, 0, 5, 4, 1, 2, 6, 1, 6, 5], ...[2, 3, 7, 2, 7, 6, 3, 0, 4, 3, 4, 7]];
  // One face can't stand for any of these groups. The closed one is a tetrahedron without a
  // border, and in the last one both triangles run along their shared edge from 2 to 0. Only the
  // area is compared, because it has to hold however many faces come out.
  it.each([
    ["has a hole", ring],
    ["is in two parts", [0, 1, 4, 2, 3, 6]],
    ["touches itself", [0, 1, 4, 4, 6, 7]],
    ["is closed", [0, 1, 2, 0, 4, 1, 1, 4, 2, 2, 4, 0]],
    ["runs both ways", [0, 1, 2, 0, 3, 2]],
  ])("keep the surface of a polygon that %s", (_name, triangles) => {
    const square = [
      [0, 0, 0],
      [4, 0, 0],
      [4, 4, 0],
      [0, 4, 0],
    ] as const;
    const inner = square.map(([x, y]) => [x / 2 + 1, y / 2 + 1, 1] as const);
    const all = Array.from({ length: triangles.length / 3 }, (_, triangle) => triangle);
    const geometry = makeGeometry([...square, ...inner], triangles, [all]);
    const sg = bufferGeometryToStructured(geometry);
    expect(sg.getSurfaceArea()).toBeCloseTo(geometry.getSurfaceArea(), 12);
  });

  // In the first case the two UV vertices at each end of the diagonal differ but have equal
  // positions, which is no seam. In the second, the face's four corners share one UV vertex and
  // need clones. In the third, the second triangle has (5, 5) where the first has (0, 0), so the
  // square splits into two faces.
  it.each([
    ["without UV ids", null, [0, 0, 1, 0, 1, 1, 0, 0, 1, 1, 0, 1], 1],
    ["with all corners at one UV vertex", [0, 0, 0, 0, 0, 0], Array(12).fill(0.25), 1],
    ["with a UV seam inside", null, [0, 0, 1, 0, 1, 1, 5, 5, 6, 5, 6, 6], 2],
  ])("keep the UVs of a polygon %s", (_name, ids, uvs, faceCount) => {
    const square = makeSquare();
    square.uvs.set(TEXCOORD0, new Float32Array(uvs));
    if (ids) square.uvIndices.set(TEXCOORD0, new Uint32Array(ids));
    const sg = bufferGeometryToStructured(square);
    expect(sg.facesSet.size).toBe(faceCount);
    const back = structuredGeometryToBuffer(sg);
    expect([back.vertices, back.uvs.get(TEXCOORD0)]).toEqual([square.vertices, new Float32Array(uvs)]);
  });

  it("make one face of two polygons on the same vertices, and a UV face for each", () => {
    // Both triangles use the same three vertices in opposite directions, and their UV ids repeat
    // in the same way.
    const sheet = makeGeometry(
      [
        [0, 0, 0],
        [1, 0, 0],
        [0, 1, 0],
      ],
      [0, 1, 2, 2, 1, 0],
    );
    sheet.uvs.set(TEXCOORD0, new Float32Array([0, 0, 1, 0, 0, 1, 0, 1, 1, 0, 0, 0]));
    sheet.uvIndices.set(TEXCOORD0, new Uint32Array([0, 1, 2, 2, 1, 0]));
    const sg = bufferGeometryToStructured(sheet);
    const uvFaces = [...(sg.getTextureGeometry(TEXCOORD0)?.facesSet ?? [])];
    expect([sg.facesSet.size, uvFaces.length]).toEqual([1, 2]);
    const [face] = sg.facesSet;
    // The later polygon takes over the association. Its UVs follow the corner order of the face
    // that is already there, not its own reversed order, so they still equal x and y.
    expect(face.getAssociatedFace(TEXCOORD0)).toBe(uvFaces[1]);
    for (const [i, { x, y }] of face.vertices.entries())
      expect(uvFaces[1].vertices[i]).toMatchObject({ x, y });
    expect(uvFaces[1].vertices.some((uv) => uvFaces[0].vertices.includes(uv))).toBe(false);
  });
});

describe("a polygon mesh as triangle arrays", () => {
  it("has a group per face, tangents and the ids of its vertices", () => {
    const sg = new StructuredGeometry();
    const corners = [
      [0, 0],
      [1, 0],
      [1, 1],
      [0, 1],
    ].map(([x, y]) => new Vertex(x, y, 0));
    // This loose vertex comes first and takes number 0, so the corners are numbered from 1. The UV
    // mesh has no such vertex and starts at 0.
    sg.addVertex(null, new Vertex(9, 9, 9));
    sg.addFaceFromVertices(null, corners);
    sg.computeDefaultUvs(TEXCOORD0);
    const bg = structuredGeometryToBuffer(sg, "kept");
    expect([bg.databaseId, bg.revision, bg.triangulations]).toEqual(["kept", sg.getRevision(), [[0, 1]]]);
    expect([...(bg.vertexIndices ?? [])]).toEqual([1, 2, 3, 1, 3, 4]);
    expect([...(bg.uvIndices.get(TEXCOORD0) ?? [])]).toEqual([0, 1, 2, 0, 2, 3]);
    expect(rounded(bg.uvs.get(TEXCOORD0))).toEqual([0, 0, 1, 0, 1, 1, 0, 0, 1, 1, 0, 1]);
    expect(rounded(bg.normals)).toEqual(Array(6).fill([0, 0, 1]).flat());
    expect(rounded(bg.tangents)).toEqual(Array(6).fill([1, 0, 0, 1]).flat());
  });

  it("gives faces without UVs in a set default ones of their own", () => {
    const cube = makeCube();
    const sg = bufferGeometryToStructured(cube);
    // The set exists but holds no face, so the way back has to fall back on default UVs.
    sg.atomicAddTextureGeometry(TEXCOORD1, new TextureGeometry());
    const bg = structuredGeometryToBuffer(sg);
    expect([...bg.uvs.keys()]).toEqual([TEXCOORD1]);
    // Each face numbers its own clones: six faces with four corners make 24 ids.
    expect(new Set(bg.uvIndices.get(TEXCOORD1)).size).toBe(24);
    expect(rounded(bg.uvs.get(TEXCOORD1)?.slice(0, 6))).toEqual([0, 0, 1, 0, 1, 1]);
    // Tangents depend on TEXCOORD0, which this mesh lacks.
    expect(bg.hasTangents()).toBe(false);
  });

  it("is empty, with its UV sets, when the mesh is", () => {
    const sg = new StructuredGeometry();
    sg.atomicAddTextureGeometry(TEXCOORD0, new TextureGeometry());
    const bg = structuredGeometryToBuffer(sg);
    expect([bg.isEmpty(), bg.triangulations, bg.hasTangents()]).toEqual([true, [], false]);
    expect(bg.uvs).toEqual(new Map([[TEXCOORD0, new Float32Array()]]));
    expect(bufferGeometryToStructured(bg).hasUVs(TEXCOORD0)).toBe(true);
  });
});

it("take damaged meshes as they come", () => {
  const log = vi.spyOn(console, "error").mockImplementation(() => {});
  // The fixed seed repeats the same 300 geometries, so a failing run can be reproduced. Adding or
  // moving a `pick` changes those that follow.
  const random = new MersenneTwister(7);
  const pick = <T>(values: readonly T[]) => values[random.randomUInt(values.length)];
  const cornerCount = 30;
  for (let run = 0; run < 300; run++) {
    const geometry = new QeltBufferGeometry();
    // One kind of coordinate is chosen per geometry: many equal positions, ordinary ones, or
    // values so large that areas overflow.
    const coordinate = pick([() => pick([0, 1]), () => random.random(), () => pick([1, 1e30, Infinity])]);
    geometry.vertices = Float32Array.from({ length: 3 * cornerCount }, coordinate);
    // Seven ids are too few for 30 corners, and 4294967295 is the largest value that the array can
    // hold.
    const ids = () =>
      Uint32Array.from({ length: pick([7, cornerCount]) }, () => pick([0, 1, 2, 3, 4294967295]));
    if (pick([true, false]))
      geometry.vertexIndices = Uint32Array.from({ length: cornerCount }, () => pick([...ids()]));
    // The 30 corners make triangles 0 to 9. Triangle 2 is in two groups, 99 doesn't exist, 4 is
    // doubled, one group is empty and 9 is in none.
    geometry.triangulations = [[0, 1, 2], [2, 3, 99], [], [4, 4], [5, 6, 7, 8]];
    geometry.uvs.set(TEXCOORD0, Float32Array.from({ length: pick([0, 7, 2 * cornerCount]) }, coordinate));
    geometry.uvIndices.set(TEXCOORD0, ids());
    geometry.computeDefaultUvs(TEXCOORD1);
    const mesh = bufferGeometryToStructured(geometry);
    mesh.computeSmoothNormals(60);
    removeFacesWithZeroSurfaceAreaFromStructuredGeometry(mesh);
    // Repeated triangles must not multiply: at most the original ten may come back.
    expect(structuredGeometryToBuffer(mesh).getFacesLength()).toBeLessThanOrEqual(cornerCount / 3);
  }
  log.mockRestore();
});

describe("there and back", () => {
  it.each([3, 4, 5, 12, 400])("keeps a polygon of %d corners", (count) => {
    const polygon = makePolygon(count);
    polygon.computeDefaultUvs(TEXCOORD0);
    const sg = bufferGeometryToStructured(polygon);
    const bg = structuredGeometryToBuffer(sg);
    expect(bg.triangulations).toEqual([polygon.triangulations?.[0]]);
    // The area is that of `count` triangles around the centre; four corners give 2 · sin(90°) = 2.
    expect(bg.getSurfaceArea()).toBeCloseTo((count / 2) * Math.sin((2 * Math.PI) / count), 4);
    const again = bufferGeometryToStructured(bg);
    // UVs are looked up by position, so the comparison doesn't depend on the corner at which a
    // face starts.
    const uvsOf = (mesh: StructuredGeometry) =>
      new Map(
        [...mesh.facesSet].flatMap((face) =>
          face.vertices.map(({ x, y }, i) => {
            const uv = face.getAssociatedFace(TEXCOORD0)?.vertices[i];
            return [`${x} ${y}`, [uv?.x, uv?.y]] as const;
          }),
        ),
      );
    expect(uvsOf(again)).toEqual(uvsOf(sg));
    // Had two corners fallen together, the map would have fewer entries.
    expect(uvsOf(again).size).toBe(count);
  });

  it("keeps triangles with a doubled position and merged parts apart", () => {
    const first = makeGeometry(
      [
        [0, 0, 0],
        [1, 0, 0],
        [0, 1, 0],
      ],
      [0, 0, 1, 0, 1, 2],
    );
    // Distinct ids for all six corners hide that the first triangle has one position twice. It
    // must give no face.
    first.vertexIndices = new Uint32Array([0, 1, 2, 3, 4, 5]);
    const second = makeGeometry(
      [
        [0, 0, 5],
        [1, 0, 5],
        [0, 1, 5],
      ],
      [0, 1, 2],
    );
    const parts = [first, second].map((part) => part.checkValues("Object to merge", []));
    const merged = new QeltBufferGeometry();
    merged.mergeGeometries(parts);
    const sg = bufferGeometryToStructured(merged);
    expect(cornersOf(sg)).toEqual([
      [
        [0, 0, 0],
        [1, 0, 0],
        [0, 1, 0],
      ],
      [
        [0, 0, 5],
        [1, 0, 5],
        [0, 1, 5],
      ],
    ]);
    // Nine corners end up as three vertices per part: equal positions are shared within a part.
    expect(sg.verticesSet.size).toBe(6);
  });
});
