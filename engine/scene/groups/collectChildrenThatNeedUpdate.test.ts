/*
 * Drives the base of operators through a small subclass that logs which queued children are taken,
 * so the tests can check the queue without real geometry work. A draw, bake or measurement of the
 * operator leads to a take and then to a computed result, and the log and the counter record both.
 * The operator is rebuilt before each test with a mesh and a group as children, because queue and
 * first-show state carry over from draw to draw.
 */
import { beforeEach, describe, expect, it } from "vitest";
import { Box3, type Matrix4, Vector3 } from "../../core/math";
import type { GeometryBake } from "../../core/model/geometryBake";
import { makeSquare } from "../../geometry/testing/testGeometries";
import { BufferObject } from "../meshes/bufferObject";
import type { Plugin } from "../plugin/plugin";
import type { RenderCollector } from "../sceneServices";
import { PluginSelection } from "../selection/pluginSelection";
import { collectTasks } from "../testing/testRenderScene";
import type { UV0Projection } from "../uvProjection/uv0Projection";
import { CollectChildrenThatNeedUpdate } from "./collectChildrenThatNeedUpdate";
import { EmptyObject } from "./emptyObject";

/** Notes whose geometry it takes for each result, and draws nothing. */
class TestOperator extends CollectChildrenThatNeedUpdate<null> {
  readonly taken: string[] = [];
  results = 0;

  clone(): TestOperator {
    return new TestOperator();
  }

  setSmoothThreshold(): void {}

  override canBeTurnedOff(): boolean {
    return true;
  }

  updateOrigGeometries(ignoreVisibility = false): void {
    // An empty queue is logged as an empty string, so a take of nothing differs from no take at
    // all, which leaves the log empty.
    this.taken.push(Array.from(this.childrenThatNeedUpdate, (child) => child.getName()).join(" "));
    // Keeps the contract of the base: after a take with hidden geometry the queue stays, so the
    // next normal take runs over the same children.
    if (!ignoreVisibility) this.childrenThatNeedUpdate.clear();
  }

  updateOperationResult(): void {
    this.results++;
  }

  override createBakedGeometries(): GeometryBake[] {
    return [];
  }

  override collectRenderTasksInternal(_scene: RenderCollector, _matrix: Matrix4): void {}

  override collectGeometryInstanceIdsInternal(ids: Set<string>): void {
    ids.add("result");
  }

  override getBBoxInternal(bbox: Box3): Box3 {
    return bbox.expandByPoint(new Vector3(7, 7, 7));
  }
}

let operator: TestOperator;
let group: EmptyObject;
let a: BufferObject;
let b: BufferObject;

function makeMesh(name: string): BufferObject {
  const mesh = new BufferObject(makeSquare());
  mesh.setName(name);
  return mesh;
}

/** An operator over mesh A and over a group with mesh B. */
beforeEach(() => {
  operator = new TestOperator();
  group = new EmptyObject();
  [a, b] = ["A", "B"].map(makeMesh);
  operator.setChild(a);
  operator.setChild(group);
  group.setChild(b);
});

/**
 * Emptying the log with `splice` limits what is returned to this one draw.
 */
const takeNext = () => {
  collectTasks(operator);
  return operator.taken.splice(0);
};

describe("what is taken", () => {
  it("are the children that changed, and once more all of them", () => {
    // The first draw takes what `setChild` queued. The queue is then empty but no seeding has
    // happened yet, so the second draw queues both children once more. From the third on nothing
    // is left.
    expect([1, 2, 3, 4].map(takeNext)).toEqual([["A Group"], ["A Group"], [""], [""]]);
    a.setPosition(new Vector3(1, 0, 0));
    a.setPosition(new Vector3(2, 0, 0));
    b.setVisible(false);
    expect(takeNext()).toEqual(["A Group"]);
    operator.unsetChildren([a]);
    expect(takeNext()).toEqual([""]);
  });

  const projection = { type: "plane", align: "z" } as const satisfies UV0Projection;

  it.each<[string, (mesh: BufferObject) => unknown, isTaken: boolean]>([
    ["a name", (mesh) => mesh.setName("new"), false],
    ["a lock", (mesh) => mesh.setLocked(), false],
    ["a view type", (mesh) => mesh.setViewType(0), false],
    ["a comment", (mesh) => mesh.removeComment("none"), false],
    ["a geometry", (mesh) => mesh.unlinkGeometry(), true],
    ["a new projection", (mesh) => mesh.setUV0Projection(projection), false],
    ["a lost projection", (mesh) => mesh.setUV0Projection(null), true],
  ])("depends on the change: %s", (_, change, isTaken) => {
    // Losing a projection is only a change if there was one before.
    if (isTaken) b.setUV0Projection(projection);
    // Three draws use up the initial queue and the one-time seeding, so what is taken next comes
    // from the change alone.
    [1, 2, 3].forEach(takeNext);
    change(b);
    // The change happens in B, but the direct child above it is what gets queued.
    expect(takeNext()).toEqual([isTaken ? "Group" : ""]);
  });

  it("waits until the operator shows", () => {
    const root = new EmptyObject();
    root.setChild(operator);
    root.setVisible(false);
    // A hidden operator returns before the take, so the log has no entry and the queue survives
    // until the root shows again.
    expect([takeNext(), operator.getBakedGeometries({})]).toEqual([[], []]);
    root.setVisible(true);
    expect(takeNext()).toEqual(["A Group"]);
  });

  it("is taken again after a result that shows what is hidden", async () => {
    [1, 2, 3].forEach(takeNext);
    await operator.waitTillReady(true);
    // The forced seeding queues both children and the take leaves them there. The next draw takes
    // them again and clears the queue, and the one after finds it empty.
    expect([operator.taken.splice(0), takeNext(), takeNext()]).toEqual([["A Group"], ["A Group"], [""]]);
    b.setVisible(false);
    takeNext();
    operator.getBakedGeometries({ ignoreVisibility: true });
    // Only the group holds something hidden, so A isn't queued.
    expect([operator.taken.splice(0), takeNext()]).toEqual([["Group"], ["Group"]]);
  });
});

describe("an operator that is turned off", () => {
  beforeEach(() => {
    operator.setPosition(new Vector3(5, 0, 0));
    operator.setTurnedOn(false);
  });

  it("shows its children in its place", () => {
    const tasks = collectTasks(operator);
    expect(tasks.map(({ objectID }) => objectID)).toEqual([a.databaseId, b.databaseId]);
    expect(tasks[1].worldMatrix).toEqual(operator.getMatrix());
    const ids = new Set<string>();
    operator.collectGeometryInstanceIds(ids);
    expect([...ids]).toEqual([a.databaseId, b.databaseId]);
    const [root] = operator.getBakedGeometries({});
    expect(root.children.map(({ originalLo }) => originalLo)).toEqual([a, group]);
    expect(operator.results).toBe(0);
  });

  it("measures all its children", () => {
    a.setVisible(false);
    a.setPosition(new Vector3(0, 4, 0));
    // The hidden square at y = 4 reaches 4 + 1 = 5. The operator's own x = 5 is missing, since the
    // caller's matrix has to supply it.
    expect(operator.getBBox(new Box3()).max).toEqual(new Vector3(1, 5, 0));
    operator.setVisible(false);
    expect(operator.getBBox(new Box3()).isEmpty()).toBe(true);
  });
});

it("measures and lists its result", () => {
  const ids = new Set<string>();
  operator.collectGeometryInstanceIds(ids);
  // Listing and measuring each ask for an updated result, hence 2.
  expect([[...ids], operator.getBBox(new Box3()).max.x, operator.results]).toEqual([["result"], 7, 2]);
});

it("finds reflections between an object and a parent", () => {
  const isEnabled = (end: Plugin, ...members: Plugin[]) =>
    operator.isSsrEnabled(b, end, new PluginSelection("SSR", null, members));
  // The walk from B upwards stops before `end`: a selected group counts below the operator, but
  // not when it is the end itself.
  expect([isEnabled(operator, group), isEnabled(group, group), isEnabled(group, b)]).toEqual([
    true,
    false,
    true,
  ]);
});
