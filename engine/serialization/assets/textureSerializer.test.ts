/*
 * Checks that textures and sounds survive being read and saved again, and that gaps in stored
 * nodes are filled with defaults. Most cases go through `read`, which makes a texture from a bare
 * node and one small shared file, and then compare what `serialize` gives back. The failure cases
 * cover a missing file, an unknown type and a sound without audio.
 */
import { afterEach, expect, it, vi } from "vitest";
import type { QeltTexture } from "../../textures/qeltTexture";
import type { Sound } from "../../textures/sound";
import { FileStatisticsTracker } from "../data/fileStatisticsTracker";
import { asStored, getBytes } from "../testing/testNodes";
import { SoundSerializer } from "./soundSerializer";
import { TextureSerializer } from "./textureSerializer";

// One test replaces `console.warn`; this puts it back so that later tests see the real one.
afterEach(() => vi.restoreAllMocks());

/** Begins as a JPEG with an ICC profile does. Nothing here decodes it. */
const FILE = new Uint8Array([0xff, 0xd8, 0xff, 0xe2, 0]).buffer;
/**
 * The components are whole 255ths, 0.2 being 51 / 255, so they come back unchanged, whereas the
 * 0.5 of a filled gap comes back as 128 / 255.
 */
const STOPS = [
  { color: [1, 0, 0.2], position: [0, 0.25] },
  { color: [0, 1, 0], position: [1, 0.75] },
];
const serializer = new TextureSerializer();

/**
 * The cast hides that the result can be null, which the test of the missing file relies on.
 * Passing `[]` as the last argument stands for a lost file.
 */
const read = (node: object, reader = serializer, binaryDependencies = [FILE]) =>
  reader.deserialize({
    id: "id",
    node: asStored(node),
    binaryDependencies,
    instanceId: "instance",
  }) as QeltTexture;

// Each row gives the type, the stored settings, the MIME type expected of the file and the normal
// map flag. An undefined MIME type marks a kind that has no file.
it.each<[string, object | undefined, string | undefined, boolean?]>([
  ["IMAGE", { resolution: 256 }, "image/jpeg", true],
  ["FIGMA_FRAME", { figmaFrameUrl: "https://example.org/frame", resolution: 256 }, "image/jpeg"],
  ["SVG", { resolution: 256 }, "image/svg+xml"],
  ["LOTTIE", { resolution: 256 }, "application/json"],
  ["GIF", undefined, "image/gif", true],
  ["MP4", { volume: 0.5 }, "video/mp4"],
  ["HDR", { resolution: 256 }, "application/zip"],
  ["LINEAR_GRADIENT", { resolution: 256, colorItems: STOPS }, undefined],
  ["RADIAL_GRADIENT", { resolution: 256, colorItems: STOPS }, undefined],
])("writes a %s texture as it was read", async (type, settings, mimeType, isNormalMap) => {
  // The keys must stand in the order in which `serialize` writes them. Those that are undefined
  // vanish from the JSON, so they stand for keys the node must not have.
  const node = {
    type,
    name: "Bricks_normal",
    settings,
    nodeDependencies: [],
    binaryDependencies: mimeType ? ["id"] : [],
    referenceDependencies: type === "FIGMA_FRAME" ? [] : undefined,
    instanceId: "instance",
    isNormalMap,
  };
  const [texture, tracker] = [read(node), new FileStatisticsTracker()];
  const saved = serializer.serialize(tracker, texture);
  expect(texture.getBlob()?.type).toBe(mimeType);
  // Comparing text also catches a changed key order, which `toEqual` would let pass.
  expect(JSON.stringify(saved.node)).toBe(JSON.stringify(node));
  // A file's statistics are added when its blob promise resolves, so the bytes are awaited before
  // the tracker is checked.
  expect(await getBytes(saved)).toEqual(mimeType ? [FILE] : []);
  // 5 is the length of `FILE` in bytes; a drawn texture counts as 0.
  expect(tracker.textures).toMatchObject([{ name: "Bricks_normal", filesize: mimeType ? 5 : 0 }]);
  // Without binary data a file texture still keeps its place in the list, held by null.
  expect(serializer.serialize(tracker, texture, false).binaryDependencies).toEqual(mimeType ? [null] : []);
});

// Each row gives the type, settings with gaps and the settings expected after a save. In the
// gradient, the absent color becomes grey and `[1, 0]` gains a grey third component.
it.each([
  ["SVG", { resolution: 0 }, { resolution: -1 }],
  ["MP4", {}, { volume: -1 }],
  [
    "LINEAR_GRADIENT",
    { colorItems: [{ position: [0, 0] }, { color: [1, 0], position: [0, 1] }] },
    {
      resolution: 512,
      colorItems: [{ color: [128 / 255, 128 / 255, 128 / 255] }, { color: [1, 0, 128 / 255] }],
    },
  ],
])("fills the gaps of a %s texture", (type, settings, written) => {
  const texture = read({ type, name: "Old", settings });
  // `toMatchObject` allows further keys, so the rows can leave out the positions.
  expect(serializer.serialize(new FileStatisticsTracker(), texture, false).node.settings).toMatchObject(
    written,
  );
});

it("reports a missing file, and refuses an unknown type", () => {
  vi.spyOn(console, "warn").mockReturnValue();
  const hooks = { throwSentryError: vi.fn(), warningNotification: vi.fn() };
  expect(read({ type: "IMAGE", name: "Lost" }, new TextureSerializer(hooks), [])).toBeNull();
  expect(hooks.warningNotification.mock.calls).toEqual([
    [
      {
        title: "Missing texture data",
        text: 'Missing binary data for texture "Lost" (id), skipping this texture.',
      },
    ],
  ]);
  expect(hooks.throwSentryError.mock.calls).toEqual([
    ["captureMessage", "Missing binary data for texture: Lost", { id: "id", name: "Lost" }, "load"],
  ]);
  // Plain objects inherit `toString`, so a simple lookup in the table would find a function; this
  // shows that just the table's own keys count.
  expect(() => read({ type: "toString" })).toThrow('Unknown texture type "toString"');
});

it("writes a sound as it was read", async () => {
  const node = {
    name: "Bell",
    audioIdx: 0,
    nodeDependencies: [],
    referenceDependencies: [],
    binaryDependencies: ["id"],
    instanceId: "instance",
  };
  const source = { id: "id", node, binaryDependencies: [FILE], instanceId: "instance" };
  const saved = new SoundSerializer().serializer(
    new FileStatisticsTracker(),
    new SoundSerializer().deserialize(source) as Sound,
  );
  expect([JSON.stringify(saved.node), await getBytes(saved)]).toEqual([JSON.stringify(node), [FILE]]);
  // An `audioIdx` of -1 points at no binary, so there is no sound even though the file is there.
  expect(new SoundSerializer().deserialize({ ...source, node: { ...node, audioIdx: -1 } })).toBeNull();
});
