/*
 * Holds every kind of mesh modifier to one contract, then checks clone limits, publishing, matrix
 * ownership and the decomposition of transforms. A table of factories feeds the shared suite,
 * whose tests wrap children in a modifier, wait for its modules, and compare what it draws
 * (collectTasks) with what it bakes (bakeLeaves, bakeMeshes). Many checks go by object identity,
 * since a modifier should pass on the child's material and, when it is off, the child's own mesh.
 */
import { describe, expect, it, vi } from "vitest";
import { Matrix4, Quaternion, Vector3 } from "../core/math";
import { Variable } from "../expressions/variable";
import { getUvBounds, getVolume, isFinitePerCorner, rounded } from "../geometry/testing/measures";
import { makeGeometry } from "../geometry/testing/testGeometries";
import { makeGrid, makeMesh } from "../geometry/testing/testMeshes";
import { QeltBufferGeometry } from "../geometry/triangleArrays/bufferGeometry";
import { TestProject } from "../loading/testing/testProject";
import { MaterialPBR } from "../materials/materialPbr";
import { PrimitiveBox } from "../objects/primitives/primitiveBox";
import { EmptyObject } from "../scene/groups/emptyObject";
import { ObjectSwitcher } from "../scene/groups/objectSwitcher";
import type { Plugin } from "../scene/plugin/plugin";
import { recordChanges } from "../scene/testing/testObjects";
import { collectTasks } from "../scene/testing/testRenderScene";
import { Bevel } from "./bevel/bevel";
import { LinearCloner } from "./cloners/linearCloner";
import { ObjectCloner } from "./cloners/objectCloner";
import { decomposeTransform } from "./decomposeTransform";
import { BooleanOperator } from "./mesh/boolean/booleanOperator";
import { Simplify } from "./mesh/simplify/simplify";
import { SmoothNormals } from "./mesh/smoothNormals";
import { SubdivisionSurface } from "./mesh/subdivisionSurface";
import { Symmetry } from "./mesh/symmetry/symmetry";
import type { Modifier } from "./modifier";
import { bakeLeaves, bakeMeshes, cubeAt, getObjectBounds, meshAt, wrap } from "./testing/testModifiers";

type Make = (children: Plugin | Plugin[]) => Modifier;

/**
 * Each entry runs the whole suite below, and the nesting test pairs each with all eight, itself
 * included. The names matter too: the test of the clone limit picks its kinds by them.
 */
const KINDS = Object.entries<Make>({
  subdivision: (children) => wrap(new SubdivisionSurface(), children),
  boolean: (children) => wrap(new BooleanOperator(), children),
  "smooth normals": (children) => wrap(new SmoothNormals(), children),
  bevel: (children) => wrap(new Bevel(), children),
  symmetry: (children) => wrap(new Symmetry(), children),
  "cut symmetry": (children) => wrap(new Symmetry(), children, { cutAndMerge: true }),
  simplify: (children) => wrap(new Simplify(), children, { numOfVertices: 0.1 }),
  "incremental simplify": (children) =>
    wrap(new Simplify(), children, { numOfVertices: 0.05, newImpl: false }),
});

async function ready(modifier: Modifier): Promise<Modifier> {
  await modifier.waitTillReady();
  return modifier;
}

const materialsOf = (object: Plugin) =>
  new Set(collectTasks(object).map(({ facesMaterial }) => facesMaterial));

/** Drawing again emits nothing and uses the same meshes. */
function expectRest(object: Plugin): void {
  // The first draw settles pending work. The recorders are attached after it, so they see only
  // what the second draw emits.
  const before = collectTasks(object);
  const changes = recordChanges({ sigChange: object.sigChange });
  const childChanges = recordChanges({ sigChange: object.sigChildChange });
  const after = collectTasks(object);
  expect([changes(), childChanges()]).toEqual([[], []]);
  expect(after.map(({ geometry }, i) => geometry === before[i].geometry)).toEqual(before.map(() => true));
}

describe.each(KINDS)("%s", (_name, make) => {
  it.each(KINDS)("nests around %s, with the child's material and place", async (_inner, makeInner) => {
    const child = cubeAt(20);
    const outer = await ready(make(makeInner(child)));
    // The material is set once the modifiers are ready, so it has to get through both of them
    // after their results could have been computed. Comparing the members of a set with [true]
    // also proves that no second material is drawn.
    const material = new MaterialPBR();
    child.setActiveMaterial(null, material);
    expect([...materialsOf(outer)].map((each) => each === material)).toEqual([true]);
    expect(bakeLeaves(outer).every(({ original }) => original.getMaterial() === material)).toBe(true);
    child.setPosition(new Vector3(0, 0, 100));
    // The cube's top is at 100 + 20 / 2 = 110. The tolerance leaves room for kinds that round or
    // shrink the shape, and the volume check below, against 8000 for the full cube, catches a
    // result that has collapsed.
    expect(Math.abs(getObjectBounds(outer)[5] - 110)).toBeLessThan(4);
    expect(bakeMeshes(outer).every((mesh) => getVolume(mesh) > 2000)).toBe(true);
    expectRest(outer);
  });

  it("is picked and lit by way of the child, and passes it through when it is off", async () => {
    const child = cubeAt(20);
    const modifier = await ready(make(wrap(new EmptyObject(), child)));
    // Selecting the modifier, the group between or the child has to light the result; an unrelated
    // object must not.
    const ssrOf = (selected: Plugin) =>
      collectTasks(modifier, {}, { contains: (object) => object === selected })[0].ssr;
    expect([modifier, modifier.children[0], child, new EmptyObject()].map(ssrOf)).toEqual([
      true,
      true,
      true,
      false,
    ]);
    expect(collectTasks(modifier)[0].objectID).toBe(modifier.databaseId);
    expect(collectTasks(modifier, { deepSelect: true })[0].objectID).toBe(child.databaseId);
    const ids = new Set<string>();
    modifier.collectGeometryInstanceIds(ids);
    expect([...ids]).toEqual(collectTasks(modifier).map((task) => task.geometryInstanceId));

    // Turned off, the modifier has to hand out the child's very mesh, not an equal copy, both when
    // drawn and when baked.
    modifier.setTurnedOn(false);
    expect(collectTasks(modifier).map(({ geometry }) => geometry === child.geometry)).toEqual([true]);
    expect(bakeLeaves(modifier).map(({ original }) => original.vGeometry === child.geometry)).toEqual([true]);
  });

  it("follows variables and switchers, and hides again what an export has seen", async () => {
    const project = new TestProject();
    const height = new Variable({ name: "height", input: "40" });
    project.library.variableLibrary.add(height);
    const [box, other, hidden] = [new PrimitiveBox(), cubeAt(20, [0, 0, 500]), cubeAt(20, [0, 0, 900])];
    hidden.setVisible(false);
    const switcher = wrap(new ObjectSwitcher(), [box, other]);
    const modifier = await ready(project.add(make(wrap(new EmptyObject(), [switcher, hidden]))));
    const expectTop = (z: number) => expect(Math.abs(getObjectBounds(modifier)[5] - z)).toBeLessThan(1);
    // The height is 40 * 2 = 80, and the top is expected at 80 too, so the box stands on z = 0.
    // With the input at 60, interpreting the expression again gives 120.
    box.settings.boxDimensionsInput = ["100", "100", "height * 2"];
    expectTop(80);
    height.input = "60";
    box.settings.boxDimensionsExpression.z.interpret();
    expectTop(120);
    switcher.setActiveChildId(other.databaseId);
    expectTop(510);
    // This bake also reads the hidden cube at z = 900. If its leaves stayed in the modifier, the
    // top would then be at 910 instead of 510.
    const exported = bakeLeaves(modifier, { ignoreVisibility: true });
    expect(exported.some(({ original }) => original.getMaterial() === hidden.getActiveMaterial())).toBe(true);
    expectTop(510);
  });

  it.each(["box", "packed"] as const)(
    "projects a %s onto its own meshes, also when that is set while it is hidden",
    async (type) => {
      const child = cubeAt(20);
      const before = getUvBounds(child.geometry as QeltBufferGeometry);
      const modifier = await ready(make(child));
      const plain = bakeMeshes(modifier)[0].uvs;
      // A hidden modifier leaves its queue of children unread, so the move and the projection set
      // meanwhile both have to take effect once it is shown again.
      modifier.setVisible(false);
      child.setPosition(new Vector3(0, 0, 5));
      const transform = {
        position: new Vector3(),
        orientation: new Quaternion(),
        scale: new Vector3(3, 3, 3),
      };
      modifier.setUV0Projection({
        type,
        align: "z",
        transform,
        unwrappingAndPacking: { requestedUpdate: true },
      });
      modifier.setVisible(true);
      const projected = bakeMeshes(modifier)[0].uvs;
      expect(projected).not.toEqual(plain);
      // Projection writes UVs in place. Drawing again must not project a second time, and the
      // child's own mesh, whose bounds were taken at the start, must keep its UVs.
      expectRest(modifier);
      expect(bakeMeshes(modifier)[0].uvs).toEqual(projected);
      expect(getUvBounds(child.geometry as QeltBufferGeometry)).toEqual(before);
      modifier.setUV0Projection(null);
      expect(getUvBounds(bakeMeshes(modifier)[0])).not.toEqual(
        getUvBounds(Object.assign(new QeltBufferGeometry(), { uvs: projected })),
      );
    },
  );

  it("comes to rest on open and degenerate meshes", async () => {
    const flat = cubeAt(20);
    flat.setScale(new Vector3(1, 0, 1));
    // Three triangles share the edge from point 0 to point 1, so no face has a single neighbour
    // there, and their other edges are open.
    const fins = makeMesh(
      [
        [0, 0, 0],
        [0, 0, 9],
        [9, 0],
        [-9, 1],
        [0, 9],
      ],
      [
        [0, 1, 2],
        [0, 1, 3],
        [0, 1, 4],
      ],
    );
    // One triangle with all its corners at the same vertex: it has no area and no normal.
    const point = makeGeometry([[0, 0, 0]], [0, 0, 0]);
    for (const child of [
      flat,
      new EmptyObject(),
      ...[makeGrid(3, 3, [4]), fins, point, new QeltBufferGeometry()].map((mesh) => meshAt(mesh)),
    ]) {
      const modifier = await ready(make(child));
      expect(bakeMeshes(modifier).every(isFinitePerCorner)).toBe(true);
      expectRest(modifier);
    }
  });

  it("is replaced by meshes with its materials when it is baked in a scene", async () => {
    const project = new TestProject();
    const child = cubeAt(20);
    const modifier = await ready(project.add(make(child)));
    // Taken before baking, which puts meshes in the modifier's place.
    const bounds = getObjectBounds(modifier);
    const [baked] = project.library.bake([modifier], null);
    expect(getObjectBounds(baked)).toEqual(bounds);
    expect([...materialsOf(baked)].map((each) => each === child.getActiveMaterial())).toEqual([true]);
    expect(project.problems).toEqual([]);
  });
});

it.each<[string, Make]>([
  ...KINDS.filter(([name]) => /smooth|bevel|cut|simplify/.test(name)),
  ["object cloner", (children) => wrap(new ObjectCloner(), children)],
])("%s copies no more clones than the limit allows", async (name, make) => {
  const log = vi.spyOn(console, "error").mockImplementation(() => {});
  const heavy = name === "object cloner" ? meshAt(makeGrid(1, 1)) : cubeAt(2, [-500, 0, 0]);
  // The mesh claims 20 million faces, so the limit is reached without building anything large. One
  // clone is then expected to be drawn, and one error to be logged.
  heavy.geometry.getStats = () => ({ vertexCount: 0, edgeCount: 0, faceCount: 2e7 });
  const modifier = await ready(make(wrap(new LinearCloner(), heavy)));
  expect([collectTasks(modifier).length, log.mock.calls.length]).toEqual([1, 1]);
  log.mockRestore();
});

it("is published as meshes when it is slow, with what has yet to be computed below it", async () => {
  const project = new TestProject();
  project.add(wrap(new Bevel(), wrap(new BooleanOperator(), [cubeAt(10, [10, 10, 10]), cubeAt(20)])));
  await project.library.exporter.processLibraryObjectsForPublish();
  const [baked] = project.library.getAll();
  // The small cube covers 5 to 15 on each axis and the large one -10 to 10, so 8000 - 5 * 5 * 5 =
  // 7875 is left, which would round to 79. The bevel takes off a little more, so 78 shows that
  // both steps were computed.
  expect([baked.getType(), Math.round(getVolume(bakeMeshes(baked)[0]) / 100)]).toEqual(["EMPTY_OBJECT", 78]);
});

it("leaves the matrices of one scene alone when it is collected for another", () => {
  const symmetry = wrap(new Symmetry(), cubeAt(1, [3, 0, 0]));
  const tasks = collectTasks(symmetry);
  collectTasks(symmetry, null, null, new Matrix4().makeTranslation(100, 0, 0));
  // Element 12 is the x translation. If the second collection wrote to the same matrices, these
  // would read 97 and 103.
  expect(tasks.map(({ worldMatrix }) => worldMatrix.elements[12])).toEqual([-3, 3]);
});

it.each([[[2, 3, 4]], [[-2, 3, 4]], [[0, 3, 4]], [[2, 0, 0]], [[0, 0, 4]], [[0, 0, 0]]])(
  "decomposes a matrix with the scale %j",
  (factors) => {
    const turn = new Quaternion().setFromAxisAngle(new Vector3(1, 2, 3).normalize(), 1);
    const matrix = new Matrix4().compose(new Vector3(5, 6, 7), turn, new Vector3(...factors));
    const { position, orientation, scale } = decomposeTransform(matrix);
    expect([rounded(scale), orientation.length()]).toEqual([factors, expect.closeTo(1)]);
    // A factor of 0 wipes out an axis, and the turn can't always be recovered from what is left.
    // The parts are therefore held to rebuilding the same matrix with a unit quaternion, not to
    // returning the original turn.
    expect(rounded(new Matrix4().compose(position, orientation, scale).elements)).toEqual(
      rounded(matrix.elements),
    );
  },
);
