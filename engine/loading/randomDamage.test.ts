/*
 * Damages projects and models without a page and checks that each is either refused or still
 * usable. Random runs come first, then fixed cases: damage that must load, a loss that must be
 * refused, and bad values that must be replaced on saving. The fixed cases share one built
 * archive, and each applies its own change to it.
 */
import { EXRLoader } from "three/examples/jsm/loaders/EXRLoader.js";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { ArchiveMutator } from "./testing/damage/archiveMutator";
import { testRandomDamage } from "./testing/damage/damageRuns";
import { MODELS, PROJECTS } from "./testing/damage/damageSources";
import { useWithoutPage } from "./testing/damage/useWithoutPage";
import { buildEveryKind } from "./testing/everyKind";
import { TestProject } from "./testing/testProject";

/**
 * Holds the promise rather than the result, so tests that ask while the archive is still being
 * built share that one build.
 */
let everyKind: Promise<ArchiveMutator> | undefined;
function getEveryKind(): Promise<ArchiveMutator> {
  everyKind ??= buildEveryKind()
    .pack()
    .then((archive) => new ArchiveMutator(archive));
  return everyKind;
}

/**
 * The node is found by its label, and the path is dotted, with numbers as array indices:
 * "data.settings.count.1" is the second count.
 */
async function damage(mutator: ArchiveMutator, node: string, path: string, value: unknown): Promise<File> {
  return new File(
    [mutator.apply([{ kind: "value", entry: mutator.findEntry(node), path, value }])],
    "damaged.qelt3",
  );
}

beforeEach(() => {
  for (const method of ["warn", "error"] as const) vi.spyOn(console, method).mockImplementation(() => {});
  // Without a worker, nothing would stop the decoder on a damaged image.
  const pixel = { data: new Float32Array(4), width: 1, height: 1 };
  // The decoder's result is replaced by a single pixel of four floats, so these tests don't cover
  // the decoding of EXR images.
  vi.spyOn(EXRLoader.prototype, "parse").mockReturnValue(pixel as never);
});
afterEach(() => vi.restoreAllMocks());

describe("a damaged archive is refused with a message, or can be used, saved and exported", () => {
  testRandomDamage(20, PROJECTS, useWithoutPage);
});

describe("a damaged model is refused with a message, or can be used, saved and exported", () => {
  testRandomDamage(40, MODELS, useWithoutPage);
});

describe("damage that once broke a later step", () => {
  test.for<[string, string, unknown]>([
    ["Chair", "data.uvMapping", 7],
    ["Lettering", "data.settings.fontFamily", []],
    ["Slide", "data.objectChannels.0.channels.0.type", null],
    ["Bracket", "data.settings.fileHash", 7],
    ["On click", "data.conditions.0.1.additionalData.operator", ""],
    ["SCENE", "data.settings.zintaraSettings.arSettings.nodeDependencieIdx", "constructor"],
  ])("%s: %s is %j", async ([node, path, value]) => {
    // Being refused would fail here: this damage is small enough that the project must still open.
    expect(await useWithoutPage(await damage(await getEveryKind(), node, path, value))).toBe("loaded");
  });

  // Without the project node nothing ties the other nodes together, so refusal is the right
  // outcome here.
  test("a lost project node", async () => {
    const mutator = await getEveryKind();
    const archive = mutator.apply([{ kind: "drop", entry: mutator.findEntry("SCENE") }]);
    expect(await useWithoutPage(new File([archive], "damaged.qelt3"))).toBe("refused");
  });
});

describe("a stored value that can't be meant gives way", () => {
  const RENDERER = "data.settings.rendererSettings.twoRendererSettings";
  // Each row gives the node's label, the path, the damaged value and the value expected after
  // loading and saving. A usable value is converted, as "12" to 12, while a senseless one such as
  // 1e9 samples gives way to another.
  test.for<[string, string, unknown, unknown]>([
    ["Chair", "data.name", true, ""],
    ["Chair", "data.name", 7, "7"],
    ["Paint", "data.name", undefined, ""],
    ["Wood", "data.pbrMaterial.baseColorTextureConfig.wrapping", "constructor", 0],
    ["CUSTOMIZER", "data.settings.alignElements", {}, "CENTER"],
    ["sky", "data.resolution", "constructor", -1],
    ["backdrop", "data.settings.resolution", 1e9, -1],
    ["GRID_ARRAY", "data.settings.count.1", 1e9, 3],
    ["RADIAL_ARRAY", "data.settings.count", 1e9, 3],
    ["SCENE", `${RENDERER}.ssrSettings.steps`, 1e9, 8],
    ["SCENE", `${RENDERER}.ssaoSettings.samples`, -1, 11],
    ["SCENE", `${RENDERER}.ssaoSettings.samples`, "12", 12],
    ["SCENE", `${RENDERER}.ssaoSettings.radius`, [], 50],
    ["SCENE", `${RENDERER}.renderSettings.shadowMapSize`, 1e9, 1024],
  ])("%s: %s is %j", async ([label, path, value, expected]) => {
    const mutator = await getEveryKind();
    const { nodes } = await (await TestProject.open(await damage(mutator, label, path, value))).save();
    // The id comes from the mutator, because the damage may have changed the very name that a
    // search of the saved nodes would need.
    const node = nodes.find(({ id }) => id === mutator.getNodeId(mutator.findEntry(label)));
    expect(node).toHaveProperty(path, expected);
  });
});
