/*
 * Checks ray and distance queries against two cubes in a group while they move, hide and scale,
 * and counts how often the unchanged cube is baked.
 */
import { expect, it, vi } from "vitest";
import { Vector3 } from "../../core/math";
import { createBox } from "../../geometry/builders/box";
import { TestProject } from "../../loading/testing/testProject";
import { EmptyObject } from "../../scene/groups/emptyObject";
import { BufferObject } from "../../scene/meshes/bufferObject";
import { SceneQueries } from "./sceneQueries";

it("follows objects and their groups, and bakes only what has changed", () => {
  const project = new TestProject();
  const group = project.add(new EmptyObject(), "Group");
  const [moving, still] = [0, 100].map((x) => {
    const cube = new BufferObject(createBox({ width: 20, height: 20, depth: 20 }));
    cube.setPosition(new Vector3(x, 0, 0));
    return project.add(cube, `Cube ${x}`, group);
  });
  const queries = new SceneQueries(project.library);
  for (const object of [group, moving, still])
    object.sigChange.connect(({ self }) => queries.invalidate(self));
  const bake = vi.spyOn(still, "getBakedGeometries");
  // The direction has length 2 on purpose: the top at z 10 is reached at parameter 245, as 500 - 2
  // * 245 = 10.
  const castDown = (x: number) => queries.raycast(new Vector3(x, 0, 500), new Vector3(0, 0, -2));

  expect(castDown(0)).toEqual({ object: moving, position: new Vector3(0, 0, 10) });
  moving.setPosition(new Vector3(100, 0, 50));
  // Both cubes now stand at x 100, and the raised one is hit first, at 50 + 10.
  expect([castDown(0).object, castDown(100).position?.z]).toEqual([null, 60]);
  moving.setVisible(false);
  group.setScale(new Vector3(2, 2, 2));
  expect(castDown(200)).toEqual({ object: still, position: new Vector3(200, 0, 20) });
  // The doubled cube's top is at z 20, which leaves 30 to the point.
  expect(queries.proximity(new Vector3(200, 0, 50), 40)).toEqual({ object: still, distance: 30 });
  group.setVisible(false);
  expect(castDown(200).object).toBeNull();
  // Scaling the group only places the existing bake again.
  expect(bake).toHaveBeenCalledTimes(1);
});
