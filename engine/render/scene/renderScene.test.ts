import { describe, expect, it, vi } from "vitest";
import { FRAME_LIMITS } from "../../core/limits/frameBudget";
import { Matrix4, Vector3, Vector4 } from "../../core/math";
import { AlphaMode } from "../../materials/materialEnums";
import { MaterialFlatColor } from "../../materials/materialFlatColor";
import { MaterialGrid } from "../../materials/materialGrid";
import type { MaterialInterface } from "../../materials/materialInterface";
import { MaterialLine } from "../../materials/materialLine";
import { MaterialMatcap } from "../../materials/materialMatcap";
import { SpotLight } from "../../scene/lights/spotLight";
import { beginMeshTask, type MeshTask } from "../../scene/meshTask";
import type { DrawnSplats, GaussianSplatTask } from "../../scene/renderTasks";
import { Selection } from "../../scene/selection/selection";
import { sortItems } from "../frame/sortItems";
import { box, pbr } from "../testing/testModels";
import { type ItemScene, RenderScene } from "./renderScene";
import { RenderMeshTask } from "./renderTasks";

const geometry = box(1);
const task = (fields: Partial<MeshTask>) => Object.assign(beginMeshTask(new Matrix4(), geometry), fields);
const dashed = new MaterialLine(undefined, 1, true);

function collect(...meshes: [id: string, material: MaterialInterface][]): RenderScene {
  const scene = new RenderScene();
  for (const [geometryInstanceId, facesMaterial] of meshes)
    scene.addMeshTask(task({ geometryInstanceId, facesMaterial }));
  return scene;
}

/** The item lists that aren't empty, and the flags that are set. */
function getFilled({ glScene }: RenderScene): string[] {
  const isFilled = ([name, value]: [string, unknown]) =>
    value === true || (Array.isArray(value) && value.length > 0 && !/ists$|pools|pbrItems/.test(name));
  return Object.entries(glScene)
    .filter(isFilled)
    .map(([name]) => name);
}

it("leaves out what is too much for a frame, in each frame anew", () => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  const facesMaterial = pbr();
  const heavy = box(1);
  heavy.getStats = () => ({ vertexCount: 0, edgeCount: 0, faceCount: FRAME_LIMITS.faces / 10 });
  const scene = new RenderScene();
  for (const [mesh, count] of [
    [heavy, 10],
    [geometry, FRAME_LIMITS.meshes],
  ] as const) {
    scene.init();
    for (let i = 0; i < count + 5; i++) scene.addMeshTask(task({ facesMaterial, geometry: mesh }));
    expect([scene.renderMeshTasks.length, scene.glScene.opaqueTrianglePBR.length]).toEqual([count, count]);
  }
  const splatData = { numSplats: 0.6 * FRAME_LIMITS.splats } as DrawnSplats;
  for (let i = 0; i < 2; i++) scene.addGaussianSplatTask({ splatData } as GaussianSplatTask);
  expect(scene.glScene.gaussianSplats).toHaveLength(1);

  // Lights in excess of the shadows shine without one.
  const light = new SpotLight();
  light.settings.shadow.casting = true;
  for (let i = 0; i < 1000; i++) scene.addLight(light, false);
  const { spotLights, shadowsSpotLights } = scene.glScene;
  expect(shadowsSpotLights).toHaveLength(FRAME_LIMITS.shadows);
  expect(spotLights).toHaveLength(FRAME_LIMITS.lights - FRAME_LIMITS.shadows);
  expect(warn).toHaveBeenCalledOnce();
  warn.mockRestore();
});

it("names a task for baking after its geometry", () => {
  expect(new RenderMeshTask().init(task({})).luxcoreBakeID).toBe(geometry.databaseId);
});

describe("filing", () => {
  it.each<[Partial<MeshTask>, string]>([
    [{}, ""],
    [{ facesMaterial: pbr() }, "opaqueTrianglePBR"],
    [{ facesMaterial: pbr({ opacity: 0.999 }) }, "transparentTrianglePBR"],
    [{ facesMaterial: pbr({ opacity: 0.5, shadowCatcher: true }) }, "opaqueTrianglePBR shadowCatcher"],
    [
      { facesMaterial: pbr({ alphaMode: AlphaMode.ADDITIVE, shadowCatcher: true }) },
      "transparentTrianglePBR",
    ],
    [
      { facesMaterial: pbr({ alphaMode: AlphaMode.MASK, refract: 0.5 }) },
      "opaqueTrianglePBR refractionTrianglePBR",
    ],
    [
      { facesMaterial: pbr({ refract: 1, subsurface: 1 }) },
      "transparentTrianglePBRSSS refractionTrianglePBR subsurfaceMaterials",
    ],
    [{ facesMaterial: new MaterialMatcap() }, "opaqueTriangleMatcap"],
    [
      { facesMaterial: Object.assign(new MaterialFlatColor(), { fading: true }) },
      "transparentTriangleFlatColor",
    ],
    [
      { facesMaterial: new MaterialGrid(), constantScreenSize: true },
      "transparentTriangleGrid constantScreenSizeTriangleItems",
    ],
    [{ edgesMaterial: dashed, vertices: true }, "opaqueDashedLines opaqueVertices"],
    [{ bboxMaterial: new MaterialLine(undefined, 0.5) }, "transparentBBoxes"],
  ])("case %#", (fields, lists) => {
    const scene = new RenderScene();
    scene.addMeshTask(task(fields));
    expect([getFilled(scene).join(" "), scene.renderMeshTasks.length]).toEqual([lists, 1]);
    scene.init();
    expect(getFilled(scene)).toEqual([]);
  });

  it("refuses faces with a line material", () => {
    expect(() => collect(["a", dashed])).toThrow("Unknown material type");
  });

  it("files lights by their shadow, and selections by their elements", () => {
    const [scene, light, selection] = [new RenderScene(), new SpotLight(), new Selection()];
    light.settings.shadow.casting = true;
    scene.addLight(light, false);
    selection.addSplatPoint(3);
    scene.addSelectionTask({ selection, color: new Vector4() });
    expect(getFilled(scene)).toEqual(["selectionsVertices", "shadowsSpotLights"]);
    scene.addLight(light, true);
    expect(scene.glScene.spotLights).toHaveLength(1);
  });

  it("hands picking the priority as it was passed, and no baked shadow", () => {
    const priorities: number[] = [];
    const scene = new RenderScene<ItemScene>({
      reset() {},
      addLineItemSelector: (line) => void priorities.push(line.selectPriority),
    });
    scene.addMeshTask(task({ edgesMaterial: dashed, selectPriority: 5 }));
    expect([priorities, scene.renderMeshTasks[0].selectPriority]).toEqual([[5], 1]);
    expect(scene.addBakedShadowCatcher(task({}), pbr(), { blackPoint: 0, whitePoint: 1 })).toBe(false);
  });

  it("reuses items without their old planes and UVs", () => {
    const scene = collect(["a", pbr()]);
    const uvs = { getUVs: () => [], getDatabaseId: () => "uvs", getRevision: () => 1 };
    scene.addClippingPlane(new Matrix4(), pbr(), null);
    scene.glScene.process({ getUV1Data: () => uvs });
    const [item] = scene.glScene.opaqueTrianglePBR;
    expect([item.uv1Data, item.clippingPlanes.length]).toEqual([uvs, 1]);
    scene.init();
    scene.addMeshTask(task({ facesMaterial: pbr() }));
    expect(scene.glScene.opaqueTrianglePBR[0]).toBe(item);
    expect([item.uv1Data, item.clippingPlanes]).toEqual([null, []]);
  });
});

describe("clipping planes", () => {
  it("cap each material with itself when they have none, and spare shadow catchers", () => {
    const [red, glass] = [pbr(), pbr({ refract: 1 })];
    const scene = collect(
      ["a", red],
      ["b", glass],
      ["c", red],
      ["d", pbr({ shadowCatcher: true })],
      ["e", red],
    );
    scene.addClippingPlane(new Matrix4().makeScale(2, 1, -1).setPosition(0, 0, 5), null, [
      "a",
      "b",
      "c",
      "d",
      "x",
    ]);
    scene.glScene.process();
    const planes = scene.glScene.clippingPlaneLists.flat();
    expect(planes.map(({ objects }) => objects.map((item) => item.geometryInstanceId))).toEqual([
      ["a", "c"],
      ["b"],
    ]);
    expect(scene.glScene.refractionClippingPlanesPBR).toEqual([planes[1]]);
    expect(planes[0].plane.toArray()).toEqual([0, 0, -1, 5]);
    expect(planes[0].itemPBR).toMatchObject({ material: red, worldMatrixDeterminant: 1 });
    expect(planes[0].itemPBR.geometry).toBe(planes[1].itemPBR.geometry);
  });

  it.each([[null], [["a"]]])("cut all items that share an id, with the targets %j", (ids) => {
    const scene = collect(["a", pbr()], ["a", pbr()]);
    scene.addClippingPlane(new Matrix4(), pbr(), ids);
    scene.glScene.process();
    expect(scene.glScene.opaqueTrianglePBR.map((item) => item.clippingPlanes.length)).toEqual([1, 1]);
  });

  it("drop a cap's quad after 50 collections without it", () => {
    const scene = new RenderScene();
    scene.addClippingPlane(new Matrix4(), pbr(), null);
    for (let i = 0; i < 49; i++) scene.init();
    expect(scene.glScene.capGeometries.planeGeometries).toHaveLength(1);
    scene.init();
    expect(scene.glScene.capGeometries.planeGeometries).toHaveLength(0);
  });
});

it("sorts opaque items by the code units of their material ids, and transparent ones from back to front", () => {
  const [a, B] = ["a", "B"].map((databaseId) => pbr({ databaseId }));
  const scene = collect(["1", a], ["2", B], ["3", a], ["4", B]);
  for (const [z, subsurface] of [
    [-1, 0],
    [-3, 1],
    [-2, 0],
  ]) {
    const worldMatrix = new Matrix4().setPosition(new Vector3(0, 0, z));
    scene.addMeshTask(task({ worldMatrix, facesMaterial: pbr({ opacity: 0.5, subsurface }) }));
  }
  sortItems(scene.glScene, new Matrix4(), false);
  expect(scene.glScene.opaqueTrianglePBR.map((item) => item.geometryInstanceId).join("")).toBe("2413");
  expect(scene.glScene.transparentTrianglePBR.map((item) => item.distance)).toEqual([3, 2, 1]);
});
