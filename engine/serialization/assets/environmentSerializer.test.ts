/*
 * Checks that an environment comes out of a save as it went in, and that older layouts are turned
 * into what the current one holds. The helper fills a fresh background from a partial node, so a
 * case states just the keys it is about. One test goes through both directions with a full node, a
 * table covers single inputs, and the last two follow the colour of an old node over a save and
 * the flag for older layouts.
 */
import { afterEach, expect, it, vi } from "vitest";
import { BackgroundType, BGOptions } from "../../materials/environment/bgOptions";
import { ImageTexture } from "../../textures/still/imageTexture";
import { DataDeserializerHelper } from "../data/dataDeserializerHelper";
import { FileStatisticsTracker } from "../data/fileStatisticsTracker";
import { asStored, getBytes, NO_DEPENDENCIES } from "../testing/testNodes";
import { EnvironmentSerializer, type EnvironmentSource } from "./environmentSerializer";

afterEach(() => vi.restoreAllMocks());

const { COLOR, HDR_ENVIRONMENT, IMAGE } = BackgroundType;
/**
 * Its length of five bytes is what the statistics tracker has to report after a save.
 */
const FILE = new Uint8Array([1, 2, 3, 4, 5]).buffer;
const serializer = new EnvironmentSerializer();

function read(node: object, source: Partial<EnvironmentSource> = {}): BGOptions {
  const background = new BGOptions();
  // Later spreads win, so a case can replace these defaults. An index of -1 stands for no HDR
  // file, and a node that gives no version is read as the oldest layout.
  const stored = asStored({ name: "Studio", hdrZipDependencyIdx: -1, ...NO_DEPENDENCIES, ...node });
  serializer.deserialize({ node: stored, binaryDependencies: [FILE], ...source }, background);
  return background;
}

it("writes an environment as it was read", async () => {
  // The keys stand in the order in which the serializer writes them, because the result is
  // compared as text.
  const node = {
    version: 3,
    name: "Studio",
    hdrZipDependencyIdx: 0,
    baseIntensity: 2,
    baseRotation: 1,
    intensity: "25 * 2",
    rotation: "90",
    shadow: { __version: 2, casting: false, extent: [1, 2, 3] },
    shadowReflectionIntensity: 0.1,
    shadowSoftnessDegrees: 20,
    shadowIntensitySingle: 0.2,
    blurLevel: 3,
    resolution: 512,
    projected: true,
    groundSize: 40,
    blurBackground: false,
    postprocessing: { hue: 0.3, saturation: 0.4, filteringMinRoughness: 0.5 },
    background: {
      type: "image",
      color: "#102030",
      image: {
        imageDependencyIdx: 0,
        fit: "fill",
        mapping: { repeatX: "2", repeatY: "3", offsetX: "4", offsetY: "5", rotation: "6" },
        postprocessing: { hue: 1, saturation: 2, brightness: 3, contrast: 4, invert: true },
      },
    },
    nodeDependencies: ["image"],
    binaryDependencies: ["hash"],
    referenceDependencies: [],
  };
  const thumbnails = ["ab".repeat(20)];
  const background = read(node, {
    nodeDependencies: [new ImageTexture(null, "Sky", "image")],
    thumbnails,
    libraryItem: true,
  });
  // The formula "25 * 2" gives 50, which is a percentage and so an intensity of 0.5.
  expect(background.hdrOptions).toMatchObject({
    intensity: 0.5,
    libraryItem: true,
    thumbnailLink: expect.stringContaining(thumbnails[0]),
  });

  const tracker = new FileStatisticsTracker();
  const saved = serializer.serialize(tracker, background);
  // Comparing the JSON text makes a changed key order fail too, which a comparison of objects
  // would let pass.
  expect(JSON.stringify(saved.node, null, 1)).toBe(JSON.stringify(node, null, 1));
  // The bytes are awaited in the first element on purpose: the tracker gets the size when the
  // promise of the blob resolves, and the elements are evaluated from left to right.
  expect([await getBytes(saved), tracker.environment, saved.thumbnails]).toEqual([[FILE], 5, thumbnails]);
});

// A row has a title, the stored node and the part of the background that must result. Rows that
// expect COLOR for an image type show the fallback when the image cannot be found.
it.each<[string, object, object]>([
  [
    "a colour of numbers",
    { version: 3, background: { color: [1, 0, 0], type: "hdr" } },
    { backgroundColorInput: "#ff0000", type: HDR_ENVIRONMENT },
  ],
  [
    "bare digits",
    { version: 3, background: { color: "FF8800" } },
    { backgroundColorInput: "#ff8800", hdrOptions: { blurBackground: true, thumbnail: null } },
  ],
  ["a formula", { version: 3, background: { color: "tint * 2" } }, { backgroundColorInput: "tint * 2" }],
  [
    "a missing image",
    { version: 3, intensity: 0.5, background: { type: "image", image: { imageDependencyIdx: 0 } } },
    { type: COLOR, hdrOptions: { intensityInput: "50" } },
  ],
  [
    "no version",
    { baseIntensity: 2, baseRotation: 1, color: 0, projected: true },
    {
      type: COLOR,
      backgroundColorInput: "#efefef",
      hdrOptions: { intensity: 2, rotation: 1, projected: false, blurBackground: true },
    },
  ],
  [
    "version 1",
    { version: 1, color: 0x0000ff, colorEnabled: false },
    { type: HDR_ENVIRONMENT, backgroundColorInput: "0000ff" },
  ],
  [
    "version 2",
    {
      version: 2,
      color: "red",
      imageFit: true,
      imageName: "Sky",
      imageDependencyIdx: 0,
      imageEnable: true,
      binaryDependencies: ["hash"],
    },
    { type: IMAGE, imageOptions: { fit: "contain", image: { name: "Sky" } } },
  ],
  [
    "version 2 without its image",
    { version: 2, color: 0, colorEnabled: true, imageDependencyIdx: -1, imageEnable: true },
    { type: COLOR },
  ],
])("reads %s", (_, node, expected) => {
  // The formula row makes the serializer warn, which would clutter the output.
  vi.spyOn(console, "warn").mockReturnValue();
  expect(read(node)).toMatchObject(expected);
});

it("shows the colour of an old environment at once, and after the next save", () => {
  vi.spyOn(console, "warn").mockReturnValue();
  const background = read({ version: 1, color: "#aabbcc", colorEnabled: true });
  const { node } = serializer.serialize(new FileStatisticsTracker(), background);
  // An old colour leaves bare digits as the input. They are saved as "aabbcc", and the next read
  // has to recognise them as a colour again.
  expect([
    background.getColorAsHexString(),
    node.background?.color,
    read(node).getColorAsHexString(),
  ]).toEqual(["#aabbcc", "aabbcc", "#aabbcc"]);
});

it("remembers that an older layout was read", () => {
  const dataDeserializerHelper = new DataDeserializerHelper();
  // One helper serves the three reads, so the last flag shows that a current node does not clear
  // what the older one before it had set.
  const flags = [3, 2, 3].map((version) => {
    read({ version }, { dataDeserializerHelper });
    return dataDeserializerHelper.getEnvironmentChangedVersion();
  });
  expect(flags).toEqual([false, true, true]);
});
