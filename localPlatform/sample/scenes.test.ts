import { strToU8, zipSync } from "fflate";
import { afterEach, expect, it, vi } from "vitest";
import { Box3, Vector3 } from "../../engine/core/math";
import { TestProject } from "../../engine/loading/testing/testProject";
import { listSharedProjectArchiveEntries } from "../../shared/qelt3/fromSharedProject";
import { binaryPath, findBinary } from "./binaries";
import { buildScene } from "./scene";
import { type Project, WORKSPACES } from "./workspaces";

const projects = WORKSPACES.flatMap((workspace) => workspace.folders.flatMap((folder) => folder.projects));
const oneOfEachScene = [...new Map(projects.map((project) => [project.scene, project])).values()];

function buildArchive({ id, name, scene }: Project): Uint8Array<ArrayBuffer> {
  const payload = {
    id,
    name,
    ...buildScene(id, name, scene, (image) => `https://cloudfront.test${binaryPath(image)}`),
  };
  const { nodeFiles, binaryUrls } = listSharedProjectArchiveEntries(payload);
  const entries = [
    ...nodeFiles.map((node) => [`nodes/${node.id}`, strToU8(node.contents)]),
    ...[...binaryUrls.keys()].map((hash) => [`binaries/${hash}`, findBinary(hash)?.bytes]),
  ];
  return zipSync(Object.fromEntries(entries), { level: 0 }) as Uint8Array<ArrayBuffer>;
}

afterEach(() => vi.restoreAllMocks());

it.each(oneOfEachScene)("opens $name in the engine without a repair", async (sample) => {
  const warn = vi.spyOn(console, "warn");
  const { solids, materials, camera, background } = sample.scene;
  const project = new TestProject();
  await project.import(buildArchive(sample));
  expect([project.problems, warn.mock.calls]).toEqual([[], []]);

  for (const { name, type, material } of solids) {
    const object = project.get(name);
    const loaded = object.getActiveMaterial();
    expect([object.getType(), loaded?.getName()]).toEqual([type, material]);
    expect(loaded?.getTextures().map((texture) => `${texture.getName()}.jpg`)).toEqual(
      [materials[material].texture ?? []].flat(),
    );
    expect(object.getBBox(new Box3()).isEmpty()).toBe(false);
  }
  expect(project.library.rendererSettings.background.getColorAsHexString()).toBe(background);
  const looksAlong = new Vector3(0, 0, -1).transformDirection(project.camera.getMatrix());
  expect(looksAlong.angleTo(new Vector3(...camera.to).sub(new Vector3(...camera.from)))).toBeCloseTo(0);

  // A setting under a name that the engine doesn't read would be missing here.
  const { nodes } = await project.save();
  for (const { name, primitive } of solids) {
    const node = nodes.find((saved) => saved.category === "model" && saved.name === name);
    expect(node?.data.settings).toMatchObject({ primitiveSettings: primitive });
  }
});
