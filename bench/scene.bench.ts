/*
 * Times three things on scenes of test objects and reports each figure through the callback:
 * building 10,000 objects, moving a group while the matrices of its children are read, and the
 * memory an added object takes. The first two use the same tree, whose groups have a fixed size,
 * so a move concerns as many objects in a small scene as in a large one.
 */
import { Vector3 } from "../engine/core/math";
import type { Plugin } from "../engine/scene/plugin/plugin";
import { TestObject } from "../engine/scene/testing/testObjects";

const GROUP_SIZE = 10;

/** Groups of objects, themselves included, under one root. */
function buildScene(count: number): TestObject {
  const root = new TestObject("Scene");
  for (let i = 0; i < count; i += GROUP_SIZE) {
    const group = new TestObject("Group");
    group.setPosition(new Vector3(i, 0, 0));
    root.setChild(group);
    // Starts at 1 because the group itself is one of the ten: a count of 100 gives 10 groups with
    // 9 children each, 100 objects besides the root.
    for (let j = 1; j < GROUP_SIZE; j++) {
      const object = new TestObject("Object");
      object.setPosition(new Vector3(i, j, 0));
      group.setChild(object);
    }
  }
  return root;
}

/** Moves a group and reads the world matrices of what is in it, again and again. */
function measureMoves(scene: Plugin): number {
  const moves = 2000;
  const groups = scene.getChildren();
  const group = groups[groups.length >> 1];
  const start = performance.now();
  for (let i = 0; i < moves; i++) {
    group.setPosition(new Vector3(i, 1, 1));
    for (const object of group.getChildren()) object.getMatrix();
  }
  return (performance.now() - start) / moves;
}

/** What one object takes that is only made, named and put into a scene. */
function measureMemory(count: number): number {
  const root = new TestObject();
  const getMemory = () => {
    // Without an exposed `gc` this does nothing, and the reading then includes garbage.
    globalThis.gc?.();
    const { heapUsed, arrayBuffers } = process.memoryUsage();
    return heapUsed + arrayBuffers;
  };
  const before = getMemory();
  for (let i = 0; i < count; i++) root.setChild(new TestObject("Object"));
  const after = getMemory();
  // Reading the children here also keeps the root reachable, so the objects can't be collected
  // before the second reading.
  return (after - before) / root.getChildren().length;
}

export async function run(report: (name: string, value: string) => void): Promise<void> {
  const times: number[] = [];
  for (let round = 0; round < 10; round++) {
    const start = performance.now();
    buildScene(10_000);
    times.push(performance.now() - start);
  }
  report("scene: build 10,000 objects", `${Math.min(...times).toFixed(1)} ms`);

  const [small, large] = [buildScene(100), buildScene(10_000)];
  const ratios = Array.from({ length: 15 }, () => {
    const time = measureMoves(small);
    return measureMoves(large) / time;
  }).sort((a, b) => a - b);
  // Fifteen sorted ratios have their median at index 7. A value near 1 means that the cost of a
  // move doesn't grow with the scene.
  report("scene: move an object among 10,000, against 100", ratios[7].toFixed(2));

  report("scene: memory of an idle object", `${measureMemory(10_000).toFixed(0)} bytes`);
}
