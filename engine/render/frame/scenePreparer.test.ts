/*
 * Runs the preparer on one list of surfaces that all ask for reflections, and checks which of them
 * still do afterwards.
 */
import { expect, it } from "vitest";
import { Matrix4 } from "../../core/math";
import { RendererSettings } from "../../library/settings/rendererSettings";
import type { GeometryCache } from "../resources/geometryCache";
import type { TextureCache } from "../resources/textureCache";
import { GlRenderScene } from "../scene/glRenderScene";
import { RenderTrianglesItemPBR } from "../scene/renderItems";
import { pbr } from "../testing/testModels";
import type { SceneView } from "./renderInfo";
import { ScenePreparer } from "./scenePreparer";

it("traces reflections for no surface that is too rough to show them", () => {
  const [rough, smooth] = [pbr({ roughness: 1 }), pbr({ roughness: 0 })];
  const scene = new GlRenderScene();
  // The two materials alternate, and three items share the rough one, so items that join another's
  // record are covered too.
  for (const material of [rough, smooth, rough, smooth, rough])
    scene.opaqueTrianglePBR.push(Object.assign(new RenderTrianglesItemPBR(), { material, ssr: true }));

  // The results are attached to items but nothing is drawn, so null will do for buffers and
  // textures.
  const geometries = {
    getMorphTargetTexture: () => null,
    getGeometryBuffer: () => null,
    getGeometryUV1Buffer: () => null,
  };
  const textures = { getWhiteTexture: () => null, getTexture: () => ({ texture: null }) };
  const preparer = new ScenePreparer(
    geometries as unknown as GeometryCache,
    textures as unknown as TextureCache,
  );
  const view = { scene, settings: new RendererSettings(), viewport: { viewMatrix: new Matrix4() } };
  preparer.updateRenderData(view as unknown as SceneView, null);

  // The pairs sort as strings, "false,false" before "true,true", so the order in which the
  // preparer leaves the items doesn't matter.
  expect(scene.opaqueTrianglePBR.map(({ material, ssr }) => [material === smooth, ssr]).sort()).toEqual([
    [false, false],
    [false, false],
    [false, false],
    [true, true],
    [true, true],
  ]);
});
