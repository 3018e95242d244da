/*
 * Checks when and how a CAD object gets its mesh, with a mocked module in place of the kernel.
 * Settings changes, drawing and cloning start runs, whose ends the tests await through the
 * object's progress signal. They also cover failed runs, which leave the former mesh in place, and
 * UV projection on a mesh that two objects share.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { Box3 } from "../../core/math";
import { makeCadObject } from "../../loading/testing/shapeKinds";
import { collectTasks } from "../../scene/testing/testRenderScene";
import { ProjectionType } from "../../scene/uvProjection/uv0Projection";
import { assembleCadMesh } from "./assembleCadMesh";
import { NurbsObject } from "./nurbsObject";
import { type CadMesh, type OcctModule, WebAssemblyModuleOcct } from "./occtModule";
import { whenMeshed } from "./testing/whenMeshed";

/**
 * The first face is empty. The second has one triangle in the plane z = 0, whose corners take the
 * normals 0, 1 and 1.
 */
const triangle = (positions = [0, 0, 0, 1, 0, 0, 0, 1, 0]): CadMesh => ({
  positions,
  normals: [0.49, 0, 0.87, 0.49, 0, 0.869],
  uvs: [0, 0, 1, 0, 0, 1],
  indices: [[], [0, 1, 2, 0, 1, 1, 0, 1, 2]],
});

const module = {
  stepCreateMesh: vi.fn<OcctModule["stepCreateMesh"]>(),
  stepGetMesh: vi.fn<OcctModule["stepGetMesh"]>(),
};

beforeEach(() => {
  // By default a job is accepted at once and the first poll returns its mesh, so a run passes
  // without waiting for the poll interval.
  module.stepCreateMesh.mockReset().mockReturnValue(true);
  module.stepGetMesh.mockReset().mockReturnValue(triangle());
  vi.spyOn(WebAssemblyModuleOcct, "get").mockResolvedValue(module as unknown as OcctModule);
});
afterEach(() => void vi.restoreAllMocks());

// Against the triangle's own normal (0, 0, 1) the two normals have dot products of 0.87 and 0.869.
// The first is kept and the second gives way to (0, 0, 1), at both corners that use it.
it("replaces the normals that stray from their triangle", () => {
  expect([...assembleCadMesh(triangle()).normals!].map((value) => +value.toFixed(2))).toEqual([
    0.49, 0, 0.87, 0, 0, 1, 0, 0, 1,
  ]);
});

it("meshes when it is next drawn, and once more for a change during the run", async () => {
  const object = makeCadObject();
  const [{ geometry: stored }] = collectTasks(object);
  object.settings.linearDeflection = 2;
  await new Promise((resolve) => setTimeout(resolve, 5));
  expect(module.stepCreateMesh).not.toHaveBeenCalled();

  // The refused job is offered again with the settings read at the start of the run, hence 2
  // twice. The change to 3 marks the object as outdated again, and the end of this run starts the
  // next.
  module.stepCreateMesh.mockImplementationOnce(() => {
    object.settings.linearDeflection = 3;
    return false;
  });
  expect(collectTasks(object)[0].geometry).toBe(stored);
  await whenMeshed(object);
  await whenMeshed(object);
  expect(module.stepCreateMesh.mock.calls.map(([, , settings]) => settings.linearDeflection)).toEqual([
    2, 2, 3,
  ]);
  expect(collectTasks(object)[0].geometry.getStats().faceCount).toBe(1);
});

// Nothing draws the object here: `setFile` itself requests the run, and `waitForFirstMesh` awaits
// it.
it("lets a caller wait for its first mesh", async () => {
  const object = new NurbsObject();
  object.setFile(Uint8Array.of(1), 1, 0);
  await object.waitForFirstMesh();
  expect(object.getBBox(new Box3()).max.toArray()).toEqual([1, 1, 0]);
});

// The second row puts the real module back in place of the mock, so there the error comes from
// real code.
it.each([
  [
    "a module that can't be loaded",
    () => vi.mocked(WebAssemblyModuleOcct.get).mockRejectedValue(new Error("offline")),
  ],
  ["the shape data of another kernel", () => vi.mocked(WebAssemblyModuleOcct.get).mockRestore()],
  [
    "a damaged result",
    () => module.stepGetMesh.mockReturnValue(triangle([Number.NaN, 0, 0, 1, 0, 0, 0, 1, 0])),
  ],
])("ends the run and keeps the mesh after %s", async (_, sabotage) => {
  sabotage();
  const [clone, errors] = [makeCadObject().clone(), vi.fn()];
  clone.sigError.connect(errors);
  await whenMeshed(clone);
  // The clone starts with a copy of a mesh of 12 faces. A successful run would have left the
  // single triangle.
  expect([clone.isMeshingInProgress(), collectTasks(clone)[0].geometry.getStats().faceCount]).toEqual([
    false,
    12,
  ]);
  expect(errors).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ text: expect.stringContaining("can't be meshed") }),
  );
});

it("projects UVs onto its own mesh alone, also when an equal shape was read from the same binary", () => {
  const [projected, other] = [makeCadObject(), makeCadObject()];
  // Both objects now hold the same geometry instance, so the projection has to replace it with a
  // clone before writing UVs.
  other.setGeometryFromSerializer(projected.getGeometryForSerializer()!);
  const getUvs = () => [...other.getGeometryForSerializer()!.uvs.values()].map((uvs) => uvs.join());
  const before = getUvs();
  projected.setUV0Projection({ type: ProjectionType.Box, align: "z" });
  expect(getUvs()).toEqual(before);
  expect(collectTasks(projected)[0].geometry).not.toBe(collectTasks(other)[0].geometry);
});
