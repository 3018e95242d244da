/*
 * Checks the editable mesh together with its UV sets: that edits can be undone and redone exactly,
 * what removals and collapses take along, and how transforms, UV sets, normals and vertex bins
 * behave. A sample mesh serves a table of named edits, which the undo tests run while comparing
 * descriptions of the mesh before and after. The edits pick elements by their index, so they
 * depend on the order in which the sample is built.
 */
import { describe, expect, it, vi } from "vitest";
import { Box3, Matrix4, Vector3 } from "../../core/math";
import { type Command, UndoRedo } from "../../core/undoRedo";
import { UV_TYPE } from "../geometry";
import { describeMesh, makeCubeMesh, makeGrid, makeMesh } from "../testing/testMeshes";
import { getEdgeByVertices } from "./elementLookup";
import { Face } from "./face";
import { StructuredGeometry } from "./structuredGeometry";
import { TextureGeometry } from "./textureGeometry";
import { Vertex } from "./vertex";
import { weld } from "./welding/weld";

const { TEXCOORD0, TEXCOORD1, STRUCTURED } = UV_TYPE;

const countsOf = (mesh: StructuredGeometry | TextureGeometry) => [
  mesh.verticesSet.size,
  mesh.edgesSet.size,
  mesh.facesSet.size,
];

/** Nine smooth quads with UVs that are continuous in the first set and islands in the second, a wire and a loose vertex. */
function makeSample(): StructuredGeometry {
  const mesh = makeGrid(3, 3);
  // The set has to be registered before the loop below, since faces get no UVs in a set that the
  // mesh doesn't have.
  mesh.atomicAddTextureGeometry(TEXCOORD0, new TextureGeometry());
  const uvs = new Map(
    Array.from(mesh.verticesSet, (vertex) => [vertex, new Vertex(vertex.x / 3, vertex.y / 3)]),
  );
  for (const face of mesh.facesSet) {
    const corners = face.vertices.map((vertex) => uvs.get(vertex)!);
    // The loop of vertices already has a face, which is taken instead of adding a second one.
    // Neighbours share UV vertices through the map, so this set has 16 of them for 9 faces.
    mesh.createAddAndAssociateFaces(null, { vertices: face.vertices, uvs: new Map([[TEXCOORD0, corners]]) });
  }
  mesh.computeDefaultUvs(TEXCOORD1);
  // The new end gets index 16, after the 16 grid vertices, and the loose vertex below gets 17.
  mesh.addEdgeFromVertices(null, [...mesh.verticesSet][5], new Vertex(1, 1, 1));
  mesh.addVertex(null, new Vertex(1, 1, 1.0005));
  // Raising an inner vertex tilts the quads around it, so that smoothing gives other normals than
  // flat faces have.
  [...mesh.verticesSet][5].z = 0.2;
  mesh.computeSmoothNormals(60);
  return mesh;
}

/**
 * The arrays list the elements as they were before the edit, in the order of the mesh: vertex 5 is
 * the inner corner that holds the wire, vertex 16 the wire's free end.
 */
type Edit = (mesh: StructuredGeometry, undoredo: UndoRedo, vertices: Vertex[], faces: Face[]) => void;

const EDITS: Record<string, Edit> = {
  "adding a face": (mesh, undoredo, [a, b]) => {
    // The new face runs along the shared edge from b to a, against the direction of the grid's
    // quad, as neighbours with the same orientation do.
    mesh.addFaceFromVertices(undoredo, [b, a, new Vertex(0, -1), new Vertex(1, -1)]);
  },
  "adding a face with UVs": (mesh, undoredo, [a, b]) => {
    const uvs = new Map([[TEXCOORD1, [new Vertex(), new Vertex(1), new Vertex(0, 1)]]]);
    mesh.createAddAndAssociateFaces(undoredo, { vertices: [b, a, new Vertex(0, -1)], uvs });
  },
  "giving a face other UVs": (mesh, undoredo, _vertices, [face]) => {
    const uvs = new Map([[TEXCOORD0, face.vertices.map(({ x, y }) => new Vertex(x, y))]]);
    mesh.createAddAndAssociateFaces(undoredo, { vertices: face.vertices, uvs });
  },
  "giving a face the UVs of another": (mesh, undoredo, _vertices, [face, other]) => {
    // The UV face now points back to the first face, while the other face still refers to it. Undo
    // has to restore this back reference as well as the first face's own association.
    mesh.associateFaces(undoredo, face, other.getAssociatedFace(TEXCOORD0), TEXCOORD0);
  },
  "taking a face's UVs": (mesh, undoredo, _vertices, faces) => {
    mesh.disassociateFaces(undoredo, faces[4], TEXCOORD0);
  },
  "removing a face": (mesh, undoredo, _vertices, faces) => mesh.removeFace(undoredo, faces[4]),
  "removing an edge": (mesh, undoredo, vertices) => {
    mesh.removeEdge(undoredo, getEdgeByVertices(vertices[5], vertices[6])!);
  },
  "removing a vertex": (mesh, undoredo, vertices) => mesh.removeVertex(undoredo, vertices[5]),
  "removing a vertex at the end of a wire": (mesh, undoredo, vertices) => {
    mesh.removeVertex(undoredo, vertices[16]);
  },
  "removing a UV vertex": (mesh, undoredo) => {
    const uvMesh = mesh.getTextureGeometry(TEXCOORD0)!;
    uvMesh.removeVertex(undoredo, [...uvMesh.verticesSet][5]);
  },
  "removing a UV edge": (mesh, undoredo) => {
    const uvMesh = mesh.getTextureGeometry(TEXCOORD1)!;
    uvMesh.removeEdge(undoredo, [...uvMesh.edgesSet][5]);
  },
  "collapsing UV vertices": (mesh, undoredo) => {
    const uvMesh = mesh.getTextureGeometry(TEXCOORD0)!;
    const [, , , , a, b] = uvMesh.verticesSet;
    uvMesh.collapseTwoVerts(undoredo, a, b, new Vector3(0.5, 0.5, 0));
  },
  "moving vertices": (mesh, undoredo, [a, b]) => {
    const position = new Vector3(-1, -1, 1);
    mesh.positionVertices(undoredo, [
      { vertex: a, position },
      { vertex: b, position },
    ]);
    // Changes the caller's vector after the edit: redo must still move the vertices to (-1, -1,
    // 1), so the mesh can't rely on the vector it was given.
    position.set(9, 9, 9);
  },
  "moving vertices with new normals": (mesh, undoredo, [vertex]) => {
    // The sample is smoothed at 60 degrees, but recomputing uses an angle of 0, so undo can get
    // the smooth normals back only from copies.
    mesh.positionVertices(undoredo, [{ vertex, position: new Vector3(0, 0, 1) }], true);
  },
  "collapsing neighbours": (mesh, undoredo, vertices) => {
    mesh.collapseTwoVerts(undoredo, vertices[5], vertices[6], new Vector3(1.5, 1, 0));
  },
  "collapsing opposite corners": (mesh, undoredo, vertices) => {
    // The middle quad 5, 6, 10, 9 becomes 10, 6, 10, 9 and is cut into 10, 6 and 10, 9, both too
    // short for a face.
    mesh.collapseTwoVerts(undoredo, vertices[10], vertices[5]);
  },
  "collapsing onto an existing face": (mesh, undoredo, vertices) => {
    mesh.addFaceFromVertices(undoredo, [vertices[0], vertices[1], vertices[4]]);
    // The quad 0, 1, 5, 4 becomes 0, 1, 1, 4 and, without the repeated corner, 0, 1, 4, which is
    // the loop of the triangle just added.
    mesh.collapseTwoVerts(undoredo, vertices[1], vertices[5]);
  },
  welding: (mesh, undoredo) => {
    // Grid neighbours are 1 apart, or about 1.02 at the vertex raised by 0.2, so a distance of 1.1
    // reaches them but not the diagonals of about 1.41.
    weld(mesh, undoredo, mesh.verticesSet, 1.1);
  },
  merging: (mesh, undoredo) => {
    mesh.cloneAndMergeGeometry(undoredo, makeSample());
  },
  "making default UVs": (mesh, undoredo) => mesh.computeDefaultUvs(TEXCOORD0, undoredo),
};

describe("undo", () => {
  it.each(Object.entries(EDITS))(
    "gives back the very mesh after %s, and redo the edited one",
    (_name, edit) => {
      const mesh = makeSample();
      const undoredo = new UndoRedo();
      const before = describeMesh(mesh);
      edit(mesh, undoredo, [...mesh.verticesSet], [...mesh.facesSet]);
      undoredo.endBlock();
      const after = describeMesh(mesh);
      // An edit without a visible effect would make the comparisons below pass for nothing.
      expect(after).not.toEqual(before);
      // The second round undoes what redo has made, which fails if a command can run only once.
      for (let i = 0; i < 2; i++) {
        undoredo.undo();
        expect(describeMesh(mesh)).toEqual(before);
        undoredo.redo();
        expect(describeMesh(mesh)).toEqual(after);
      }
    },
  );

  it("takes a whole session back step by step", () => {
    const mesh = makeSample();
    const undoredo = new UndoRedo();
    const states = [describeMesh(mesh)];
    for (const name of ["merging", "removing a vertex", "making default UVs", "removing a face", "welding"]) {
      EDITS[name](mesh, undoredo, [...mesh.verticesSet], [...mesh.facesSet]);
      undoredo.endBlock();
      states.push(describeMesh(mesh));
    }
    // The last state is skipped because the mesh is still in it: five edits give six states and
    // five undos.
    for (const state of states.toReversed().slice(1)) {
      undoredo.undo();
      expect(describeMesh(mesh)).toEqual(state);
    }
  });

  it("has one step per element", () => {
    const mesh = new StructuredGeometry();
    const undoredo = new UndoRedo();
    const corners = [new Vertex(), new Vertex(1), new Vertex(0, 1)];
    mesh.addFaceFromVertices(undoredo, corners);
    const steps = undoredo.commands.map((command) => (command as Command).executeMethod.name);
    // An edge follows both of its ends and the face comes last, so that undo, going backwards,
    // never takes away an element that another one still needs.
    expect(steps.map((name) => name.replace("atomicAdd", "")).join(" ")).toBe(
      "Vertex Vertex Edge Vertex Edge Edge Face",
    );
    // None of these three calls adds a step: the reversed loop already has a face, two corners are
    // too few, and a corner is null.
    mesh.addFaceFromVertices(undoredo, corners.toReversed());
    mesh.addFaceFromVertices(undoredo, corners.slice(1));
    mesh.addFaceFromVertices(undoredo, [corners[0], null, corners[1]]);
    expect([undoredo.commands.length, countsOf(mesh)]).toEqual([7, [3, 3, 1]]);
    // With the last argument false, no face on the same loop is looked for, so a second one is
    // added on the same vertices and edges.
    mesh.addFaceFromVertices(undoredo, corners, null, false);
    expect(countsOf(mesh)).toEqual([3, 3, 2]);
  });
});

describe("removal", () => {
  it("takes along what can't stay", () => {
    const cube = makeCubeMesh();
    cube.removeVertex(null, [...cube.verticesSet][0]);
    // A corner of a cube takes three edges and three faces along: 8 - 1, 12 - 3 and 6 - 3.
    expect(countsOf(cube)).toEqual([7, 9, 3]);

    const wire = new StructuredGeometry();
    wire.removeEdge(null, wire.addEdgeFromVertices(null, new Vertex(), new Vertex(1))!);
    expect(wire.isEmpty()).toBe(true);
    const ends = [new Vertex(), new Vertex(1)] as const;
    wire.addEdgeFromVertices(null, ...ends);
    // The collapse returns the vertex it keeps, yet the mesh ends up empty, since the wire's one
    // edge is gone and nothing else uses that vertex.
    expect([wire.collapseTwoVerts(null, ...ends), wire.isEmpty()]).toEqual([ends[0], true]);
  });

  it("takes UV faces along, with what only they used", () => {
    const mesh = makeSample();
    const [corner] = mesh.facesSet;
    mesh.removeFace(null, corner);
    // In the continuous set a corner quad has one vertex and two edges to itself, so 16, 24 and 9
    // become 15, 22 and 8. In the set of islands it takes all of its four vertices and four edges,
    // from 36 each.
    expect(countsOf(mesh.getTextureGeometry(TEXCOORD0)!)).toEqual([15, 22, 8]);
    expect(countsOf(mesh.getTextureGeometry(TEXCOORD1)!)).toEqual([32, 32, 8]);
    expect(() => mesh.removeFace(null, corner)).toThrow("face must be in this geometry");
  });

  it("leaves a UV face with the face that has taken it over", () => {
    const mesh = makeSample();
    const [former, owner] = mesh.facesSet;
    const uvFace = former.getAssociatedFace(TEXCOORD0)!;
    // The former face keeps its reference to the UV face, but the UV face points back to the new
    // owner. That back reference is what keeps it in the set when the former face is removed.
    mesh.associateFaces(null, owner, uvFace, TEXCOORD0);
    mesh.removeFace(null, former);
    expect(mesh.getTextureGeometry(TEXCOORD0)!.facesSet.has(uvFace)).toBe(true);
    expect(uvFace.getAssociatedFace(STRUCTURED)).toBe(owner);
  });

  it("ends with a warning where a mesh is damaged", () => {
    const warnings = vi.spyOn(console, "warn").mockImplementation(() => {});
    const mesh = makeCubeMesh();
    const [vertex] = mesh.verticesSet;
    const [stray] = makeCubeMesh().facesSet;
    // The vertex now lists a face and an edge of another cube. The removal has to drop them with a
    // warning each and otherwise give the same counts as for an intact cube.
    vertex.addFace(stray);
    vertex.addEdge(stray.edges[0]);
    mesh.removeVertex(null, vertex);
    expect([vertex.faces, vertex.edges, countsOf(mesh)]).toEqual([[], [], [7, 9, 3]]);
    expect(warnings.mock.calls).toEqual([
      ["WARNING: face is not in this geometry, this should not happen"],
      ["WARNING: edge is not in this geometry, this should not happen"],
    ]);
  });
});

describe("collapse", () => {
  it("reports what became of each face", () => {
    const mesh = makeSample();
    const vertices = [...mesh.verticesSet];
    const oldToNewFaces = new Map<Face, (Face | null)[]>();
    mesh.collapseTwoVerts(null, vertices[5], vertices[6], null, oldToNewFaces);
    const counts = Array.from(oldToNewFaces, ([face, pieces]) => [
      [...face.vertices].map((vertex) => vertices.indexOf(vertex)),
      pieces.map((piece) => piece?.vertices.length ?? null),
    ]);
    // Vertex 6 becomes 5. In 1, 2, 6, 5 this gives 1, 2, 5, 5, which is cut into a single corner,
    // reported as null, and the triangle 1, 2, 5. Quads that hold only vertex 6 keep their four
    // corners.
    expect(counts).toEqual([
      [
        [1, 2, 6, 5],
        [null, 3],
      ],
      [[2, 3, 7, 6], [4]],
      [
        [5, 6, 10, 9],
        [null, 3],
      ],
      [[6, 7, 11, 10], [4]],
    ]);
    for (const face of mesh.facesSet) {
      expect(face.getAssociatedFace(TEXCOORD0)!.vertices).toHaveLength(face.vertices.length);
      expect(face.getAssociatedFace(TEXCOORD0)!.getAssociatedFace(STRUCTURED)).toBe(face);
    }
    // The four rebuilt faces bring new UV faces, and the UV faces they replace must leave the set,
    // so nine remain.
    expect(mesh.getTextureGeometry(TEXCOORD0)!.facesSet.size).toBe(9);
  });

  it("cuts a hexagon between corners three apart into triangles", () => {
    const mesh = makeMesh(
      [
        [0, 0],
        [1, 0],
        [2, 1],
        [2, 2],
        [1, 2],
        [0, 1],
      ],
      [[0, 1, 2, 3, 4, 5]],
    );
    const [a, , , d] = mesh.verticesSet;
    // The loop 0, 1, 2, 3, 4, 5 becomes 0, 1, 2, 0, 4, 5 and is cut into 0, 1, 2 and 0, 4, 5.
    mesh.collapseTwoVerts(null, a, d);
    expect(Array.from(mesh.facesSet, ({ vertices }) => vertices.length)).toEqual([3, 3]);
  });
});

describe("a transform", () => {
  it("keeps faces and normals outward under a mirror", () => {
    const mesh = makeCubeMesh();
    mesh.computeDefaultUvs(TEXCOORD0);
    const corner = (face: Face) => face.getAssociatedFace(TEXCOORD0)!.vertices[face.vertices.length - 1];
    const firstUVs = Array.from(mesh.facesSet, (face) => face.getAssociatedFace(TEXCOORD0)!.vertices[0]);
    const revision = mesh.getRevision();
    mesh.applyMatrix(new Matrix4().makeScale(-2, 2, 2).setPosition(1, 1, 1));
    expect(mesh.getRevision()).toBe(revision + 1);
    // A mirror reverses the loops of the UV faces too, so the UV vertex that was first is now
    // last.
    expect(Array.from(mesh.facesSet, corner)).toEqual(firstUVs);
    const center = mesh.getBBox().getCenter(new Vector3());
    for (const face of mesh.facesSet) {
      const outward = face.getCenter().sub(center).normalize();
      expect(face.getNormal().dot(outward)).toBeCloseTo(1, 12);
      for (const normal of face.normals) expect(normal.clone().normalize().dot(outward)).toBeCloseTo(1, 12);
    }
  });

  it("next to none changes nothing", () => {
    const mesh = makeCubeMesh();
    const [revision, emitted] = [mesh.getRevision(), vi.fn()];
    mesh.sigChange.connect(emitted);
    // A shift of 9e-7 counts as none, so there is neither a new revision nor a signal.
    mesh.applyMatrix(new Matrix4().makeTranslation(9e-7, 0, 0));
    expect([mesh.getRevision(), emitted.mock.calls]).toEqual([revision, []]);
    mesh.markTransformed();
    expect(emitted.mock.calls).toEqual([[revision + 1]]);
  });

  it("is followed by the bounding box", () => {
    const mesh = makeCubeMesh();
    expect(mesh.getBBox()).toEqual(new Box3(new Vector3(), new Vector3(1, 1, 1)));
    mesh.positionVertices(
      null,
      Array.from(mesh.verticesSet, (vertex) => ({ vertex, position: vertex.clone().divideScalar(2) })),
    );
    // The box was already read at full size above, so moving the vertices must make the mesh
    // measure again.
    expect(mesh.getBBox().max.x).toBe(0.5);
    // An empty mesh must overwrite the box it is handed, whose corners are at 3.
    const box = new Box3().setFromPoints([new Vector3(3, 3, 3)]);
    expect(new StructuredGeometry().getBoundaryBox(box).min).toEqual(new Vector3());
  });
});

describe("UV sets", () => {
  it("associate only faces that fit", () => {
    const mesh = makeGrid(2, 1);
    const [face, other] = mesh.facesSet;
    // Both faces are built on vertices of the mesh but are not in it themselves, so they can stand
    // for UV faces.
    const [triangle, quad] = [3, 4].map((count) => new Face(other.vertices.slice(0, count)));
    const undoredo = new UndoRedo();
    expect(mesh.associateFaces(undoredo, face, triangle, TEXCOORD0)).toBe(false);
    expect(mesh.associateFaces(undoredo, null, quad, TEXCOORD0)).toBe(false);
    expect(() => mesh.associateFaces(undoredo, face, other, TEXCOORD0)).toThrow(
      "second face cannot be in this geometry",
    );
    expect(() => mesh.associateFaces(undoredo, quad, quad, TEXCOORD0)).toThrow(
      "first face must be in this geometry",
    );
    // The checks come before the step is recorded, so refused calls leave nothing to undo.
    expect(undoredo.commands).toEqual([]);
  });

  it("take on the placing of a texture", () => {
    const mesh = makeGrid(1, 1);
    mesh.computeDefaultUvs(TEXCOORD1);
    const mapping = { repeatX: 2, repeatY: 2, offsetX: 0.5, offsetY: 0, rotation: Math.PI / 2 };
    // The mesh has no such set, so this call does nothing.
    mesh.applyUVTransform(mapping, TEXCOORD0);
    mesh.applyUVTransform(mapping, TEXCOORD1);
    const uvs = [...mesh.getTextureGeometry(TEXCOORD1)!.verticesSet].map(({ x, y }) =>
      [x, y].map(Math.fround),
    );
    // UV (1, 0) is scaled and shifted to (2.5, 0), then turned by 90 degrees to (0, 2.5). Adding 0
    // turns a rounded -0 into 0, which toEqual tells apart.
    expect(uvs.flat().map((value) => Math.round(value * 1e6) / 1e6 + 0)).toEqual([
      0, 0.5, 0, 2.5, -2, 2.5, -2, 0.5,
    ]);
  });

  it("are copied with the mesh, and merged into another", () => {
    const source = makeSample();
    const copy = source.clone();
    expect([copy.databaseId === source.databaseId, countsOf(copy)]).toEqual([false, countsOf(source)]);
    for (const type of [TEXCOORD0, TEXCOORD1]) {
      const uvMesh = copy.getTextureGeometry(type)!;
      expect(countsOf(uvMesh)).toEqual(countsOf(source.getTextureGeometry(type)!));
      // The copied faces must refer to the copied UV faces, not to those of the source.
      for (const face of copy.facesSet) expect(uvMesh.facesSet.has(face.getAssociatedFace(type)!)).toBe(true);
    }
    const target = makeGrid(1, 1);
    target.computeDefaultUvs(TEXCOORD0);
    const { elements } = target.cloneAndMergeGeometry(null, source);
    expect([elements.faceMap.size, target.getStats().faceCount]).toEqual([9, 10]);
    expect(target.getTextureGeometry(TEXCOORD0)!.facesSet.size).toBe(10);
    // The target had no second set, so merging makes one that holds just the nine copies; the
    // target's own quad has no UVs there.
    expect(target.getTextureGeometry(TEXCOORD1)!.facesSet.size).toBe(9);
  });
});

it("smooths normals below an angle, by area", () => {
  const cube = makeCubeMesh();
  const [first] = cube.facesSet;
  // Cube faces meet at 90 degrees, where the dot product is 0. That is above cos 91°, about
  // -0.017, so three faces are averaged at a corner, but below cos 89°, about 0.017, so faces stay
  // flat there.
  cube.computeSmoothNormals(91);
  expect(first.normals[0].distanceTo(new Vector3(-1, -1, -1).normalize())).toBeLessThan(1e-12);
  cube.computeSmoothNormals(89);
  expect(first.normals[0]).toEqual(first.getNormal());
  const mesh = makeMesh(
    [
      [0, 0],
      [1, 0],
      [2, 0],
      [1, 1],
    ],
    [
      [0, 1, 2],
      [0, 2, 3],
    ],
  );
  const [flat] = mesh.facesSet;
  // The first triangle has its corners on one line and so no normal of its own; at 180 degrees it
  // takes that of its neighbour.
  mesh.computeSmoothNormals();
  expect(flat.normals[0].length()).toBe(0);
  mesh.computeSmoothNormals(180);
  expect(flat.normals[0].z).toBe(1);
});

it("leaves a mesh intact when another one takes and drops its elements", () => {
  const [owner, other] = [makeGrid(2, 1), new StructuredGeometry()];
  const vertices = [...owner.verticesSet];
  // Reversed, so that the vertices have other places in the second mesh than in their owner.
  const shared = vertices.toReversed().slice(0, 3);
  for (const vertex of shared) other.addVertex(null, vertex);
  expect(vertices.every((vertex) => owner.verticesSet.has(vertex))).toBe(true);
  other.atomicRemoveVertex(shared[0]);
  owner.atomicRemoveVertex(shared[1]);
  expect([...other.verticesSet]).toEqual(shared.slice(1));
  expect(shared.map((vertex) => other.verticesSet.has(vertex))).toEqual([false, true, true]);
  other.clearElements();
  expect(shared.map((vertex) => owner.verticesSet.has(vertex))).toEqual([true, false, true]);
});

it("removes elements from the front in linear time, and finds those that are put back", () => {
  const mesh = new StructuredGeometry();
  for (let i = 0; i < 200_000; i++) mesh.addVertex(null, new Vertex(i));
  const [first] = mesh.verticesSet;
  const places: number[] = [];
  // The removal writes the vertex's former place into the array, which puts it back at the front
  // further down.
  mesh.atomicRemoveVertex(first, places);
  // In quadratic time this loop would run into the test's time limit.
  while (mesh.verticesSet.size > 1) mesh.atomicRemoveVertex(mesh.verticesSet.values().next().value!);
  mesh.atomicAddVertex(first, places);
  expect(Array.from(mesh.verticesSet, ({ x }) => x)).toEqual([0, 199_999]);
});

it("files vertices in the cells around them", () => {
  const bins = new Map<number, Vertex[]>();
  const file = (x: number, y: number) =>
    StructuredGeometry.insertToBins(
      bins,
      new Vertex(x, y, 5),
      10,
      new Vector3(),
      new Vector3(10, 10, 10),
      0.1,
    );
  file(0, 0);
  // Cells are 1 wide and the keys count x + 10y + 100z. With z = 5 on a border, the reach of 0.1
  // covers layers 4 and 5; x and y have no cell below 0.
  expect([...bins.keys()]).toEqual([490, 590].map((key) => key - 90));
  bins.clear();
  file(3.05, 7.5);
  // x from 2.95 to 3.15 touches columns 2 and 3, while y stays in row 7: 2 + 70 + 400 is 472.
  expect([...bins.keys()]).toEqual([472, 572, 473, 573]);
});
