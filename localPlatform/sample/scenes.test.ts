/*
 * Checks that the sample projects survive being published. Each one with a picture is opened twice
 * in the engine: once from its saved archive, and once from an archive rebuilt out of the
 * published payload. Both openings are reduced to the same kind of summary, and the summaries have
 * to agree. A last test checks that the engraving's font has the letters the sample needs.
 */
import { strToU8, zipSync } from "fflate";
import { afterEach, expect, it, vi } from "vitest";
import { TestProject } from "../../engine/loading/testing/testProject";
import { Text3D } from "../../engine/objects/text/text3D";
import { listSharedProjectArchiveEntries } from "../../shared/qelt3/fromSharedProject";
import { getBinary } from "./binaries";
import { readScene } from "./scenes";
import { type Project, WORKSPACES } from "./workspaces";

const projects = WORKSPACES.flatMap((workspace) => workspace.folders.flatMap((folder) => folder.projects));

/** The archive that the app builds from a published project. */
function download({ id, name, scene }: Project): Uint8Array<ArrayBuffer> {
  // The URLs end in the binary's hash, under a test host that is never requested: the bytes come
  // from the sample files by that hash.
  const payload = { id, name, ...readScene(scene, (hash) => `https://cloudfront.test/${hash}`) };
  const { nodeFiles, binaryUrls } = listSharedProjectArchiveEntries(payload);
  const entries = [
    ...nodeFiles.map((node) => [`nodes/${node.id}`, strToU8(node.contents)]),
    ...[...binaryUrls.keys()].map((hash) => [`binaries/${hash}`, getBinary(hash).bytes]),
  ];
  // Level 0 stores the entries without compressing them, which saves time in a test.
  return zipSync(Object.fromEntries(entries), { level: 0 }) as Uint8Array<ArrayBuffer>;
}

async function describe(archive: Uint8Array<ArrayBuffer>) {
  const project = new TestProject();
  await project.import(archive);
  const { library } = project;
  return {
    problems: project.problems,
    objects: project.outline(),
    widgets: library.uiLibrary.getAllRecursive().length,
    interactions: library.interactions.getAll().length,
    hasEnvironment: library.rendererSettings.background.hdrOptions.hdrImage !== null,
    hasShadow: library.getGroundPlaneLightmapTexture() !== null,
    camera: project.attachedCamera?.getName(),
  };
}

afterEach(() => vi.restoreAllMocks());

it.each(projects.filter(({ picture }) => picture))(
  "publishes all of $name, which opens without a repair",
  async (sample) => {
    // The spy is set before both openings, so that a warning from either one fails the test.
    const warn = vi.spyOn(console, "warn");
    const saved = await describe(new Uint8Array(getBinary(`${sample.scene}.qelt3`).bytes));
    // Checked before the comparison, since two openings that lack the same things would be equal
    // too.
    expect(saved).toMatchObject({ problems: [], hasEnvironment: true, hasShadow: true, camera: "Camera" });
    expect(await describe(download(sample))).toEqual(saved);
    expect(warn.mock.calls).toEqual([]);
  },
);

it("engraves the sample bottle with names in Latin, Greek and Cyrillic letters", async () => {
  const project = new TestProject();
  await project.import(new Uint8Array(getBinary("bottles.qelt3").bytes));
  const engraving = project.library.getAllRecursive().find((object) => object instanceof Text3D);
  const font = await engraving?.getFont()?.getPromiseFont();
  // Spreading the string gives whole characters. Without a font every letter stays in the list, so
  // a missing engraving fails as well.
  expect([..."RondaneŁukaszČeněkNguyễnГеоргійΓιώργος"].filter((letter) => !font?.hasChar(letter))).toEqual(
    [],
  );
});
