/*
 * Loads the built-in textures from their asset files and checks what a fresh library takes from
 * them.
 */
import { expect, it } from "vitest";
import { SceneLibrary } from "./sceneLibrary";

it("loads and decodes the built-in textures, which new libraries then use", async () => {
  const textures = await Promise.all(SceneLibrary.getDefaultDataPromises("/zintara/assets"));
  await Promise.all(textures.map((texture) => texture.load()));
  expect(textures.filter((texture) => texture.getOriginalResolution() > 0)).toHaveLength(10);
  const library = new SceneLibrary();
  library.toggleGroundPlane(true);
  expect(library.getGroundPlaneOpacityTexture()?.name).toMatch(/^Shadow.plane.opacity$/);
  // Index 2 is the white matcap's row in DEFAULT_TEXTURES, so reordering that table breaks this
  // check.
  expect(library.materials.getFadedMaterial().texture).toBe(textures[2]);
});
