/*
 * Covers the all-or-nothing rule of material edits. One edit is applied twice, with an unknown
 * texture and then with a known one, and the material is compared through its serialized form and
 * its fields.
 */
import { expect, it } from "vitest";
import { SceneLibrary } from "../../library/sceneLibrary";
import { MaterialPBR } from "../../materials/materialPbr";
import { TestTexture } from "../../textures/testing/testTexture";
import { MaterialJsonSerializer } from "./materialJsonSerializer";

it("changes nothing when an edit names a texture that the scene doesn't have", () => {
  const library = new SceneLibrary();
  const known = new TestTexture();
  library.textures.add(known);
  const serializer = new MaterialJsonSerializer(library);
  const material = new MaterialPBR();
  const before = serializer.serialize(material);

  const { wrapping } = material.normalConfig;
  // Only the lightmap's id varies. The name and the roughness are valid, so writing them before
  // checking the lightmap would show up in the comparison.
  const edit = (id: string) => () =>
    serializer.deserialize(material, {
      name: "Oak",
      roughness: { textureConfig: { wrapping, id: known.getDatabaseId() }, value: 0.9 },
      baked: {
        lightmap: {
          textureConfig: {
            wrapping,
            id,
            filters: { hue: 1, saturation: 1, brightness: 1, contrast: 1, invert: true },
          },
        },
      },
    });
  expect(edit("lost")).toThrow("Texture with id lost not found");
  expect(serializer.serialize(material)).toEqual(before);

  // The same edit passes with a known id, so the refusal was due to the id alone.
  edit(known.getDatabaseId())();
  expect([material.getName(), material.roughnessConfig.texture, material.lightmapConfig.texture]).toEqual([
    "Oak",
    known,
    known,
  ]);
});
