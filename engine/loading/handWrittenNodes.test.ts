/*
 * Opens scenes written by hand as stored nodes and checks that the import neither reports a
 * problem nor warns. Each scene is turned into the entries of a shared project, zipped and
 * imported. Its solids, textures, background and camera are then compared with the description,
 * and a save shows whether the settings of the primitives were understood.
 */
import { strToU8, zipSync } from "fflate";
import { afterEach, expect, it, vi } from "vitest";
import { listSharedProjectArchiveEntries } from "../../shared/qelt3/fromSharedProject";
import { Box3, Vector3 } from "../core/math";
import { getUuidV4String } from "../core/uuid";
import { buildScene, type HandWrittenScene } from "./testing/handWritten/buildScene";
import * as scenes from "./testing/handWritten/scenes";
import { TestProject } from "./testing/testProject";

/** Images aren't decoded here. */
const JPEG_START = Uint8Array.of(0xff, 0xd8, 0xff, 0xe0);

function buildArchive(name: string, scene: HandWrittenScene): Uint8Array<ArrayBuffer> {
  const id = getUuidV4String();
  const payload = { id, name, ...buildScene(id, name, scene, (image) => `https://cloudfront.test/${image}`) };
  const { nodeFiles, binaryUrls } = listSharedProjectArchiveEntries(payload);
  // Only the hashes of the image URLs are used: nothing is fetched here, and each image gets the
  // same four bytes.
  const entries = [
    ...nodeFiles.map((node) => [`nodes/${node.id}`, strToU8(node.contents)]),
    ...[...binaryUrls.keys()].map((hash) => [`binaries/${hash}`, JPEG_START]),
  ];
  return zipSync(Object.fromEntries(entries), { level: 0 }) as Uint8Array<ArrayBuffer>;
}

afterEach(() => vi.restoreAllMocks());

it.each(Object.entries(scenes))(
  "opens the hand-written nodes of %s without a repair",
  async (title, scene) => {
    // The spy has to be in place before the import, whose warnings it records. They are still
    // printed.
    const warn = vi.spyOn(console, "warn");
    const { solids, materials, camera, background } = scene;
    const project = new TestProject();
    await project.import(buildArchive(title, scene));
    expect([project.problems, warn.mock.calls]).toEqual([[], []]);

    for (const { name, type, material } of solids) {
      const object = project.get(name);
      const loaded = object.getActiveMaterial();
      expect([object.getType(), loaded?.getName()]).toEqual([type, material]);
      // A material's texture may be absent, one name or a list. Wrapping and flattening makes an
      // array of each.
      expect(loaded?.getTextures().map((texture) => `${texture.getName()}.jpg`)).toEqual(
        [materials[material].texture ?? []].flat(),
      );
      expect(object.getBBox(new Box3()).isEmpty()).toBe(false);
    }
    expect(project.library.rendererSettings.background.getColorAsHexString()).toBe(background);
    // A camera looks along its own negative Z axis, so that axis, turned into the scene, must have
    // no angle to the line between the two described points.
    const looksAlong = new Vector3(0, 0, -1).transformDirection(project.camera.getMatrix());
    expect(looksAlong.angleTo(new Vector3(...camera.to).sub(new Vector3(...camera.from)))).toBeCloseTo(0);

    // A setting under a name that the engine doesn't read would be missing here.
    const { nodes } = await project.save();
    for (const { name, primitive } of solids) {
      const node = nodes.find((saved) => saved.category === "model" && saved.name === name);
      expect(node?.data.settings).toMatchObject({ primitiveSettings: primitive });
    }
  },
);
