/*
 * Checks how stored panels and widgets become elements and, for current settings, how they are
 * written back unchanged. Settings are put together from shared groups of keys, wrapped into a
 * node by `widgetNode` and read by `readNode`; the round trip then compares the text of the node
 * from `writeNode` with the one it began with. Other cases read old, incomplete or contradictory
 * settings and look at the resulting values. The rest follow links, panels and fonts through a
 * shared `DataDeserializerHelper`, and swatches whose items are absent. Indices in the settings
 * point into the lists of dependencies, binaries or references, so the order of those lists
 * matters.
 */
import { afterEach, describe, expect, it, vi } from "vitest";
import { Variable } from "../../expressions/variable";
import { MaterialPBR } from "../../materials/materialPbr";
import { EmptyObject } from "../../scene/groups/emptyObject";
import { ObjectSwitcher } from "../../scene/groups/objectSwitcher";
import { LinearGradientTexture } from "../../textures/gradients/linearGradientTexture";
import type { UserInterface } from "../../ui/model/userInterface";
import type { ObjectSwitcherData } from "../../ui/model/widgets/objectSwitcherData";
import type { TextData } from "../../ui/model/widgets/textData";
import { DataDeserializerHelper } from "../data/dataDeserializerHelper";
import { getBytes, readNode, widgetNode, writeNode } from "../testing/testNodes";

// Puts the console methods back, so that a spy set by one test neither silences nor counts
// messages of the next.
afterEach(() => vi.restoreAllMocks());

const CSS = { classList: ["big", "red"] };
/**
 * The groups keep the order in which the fields are written, because the round trip compares text.
 * Moving a key within a group breaks each row that spreads it.
 */
const LAYOUT = {
  width: 99,
  widthType: "HUG",
  height: 120,
  heightType: "FILL",
  borderRadius: 7,
  paddings: [1, 2, 3, 4],
};
/**
 * Colours count up from #010101 here to #090909 in the slider row, and opacities from 0.1 to 0.9.
 * A value that ends up under another key therefore shows.
 */
const BACKGROUND = {
  fillColor: "#010101",
  fillColorEnabled: false,
  fillOpacity: 0.1,
  hoverColor: "#020202",
  hoverColorEnabled: true,
  hoverOpacity: 0.2,
};
const FOCUS = { focusColor: "#030303", focusColorEnabled: false, focusColorOpacity: 0.3 };
const BORDER = {
  borderThickness: 3,
  borderColor: "#040404",
  borderColorEnabled: true,
  borderOpacity: 0.4,
  borderHoverColor: "#050505",
  borderHoverColorEnabled: false,
  borderHoverOpacity: 0.5,
  activeBorderColor: "#060606",
  activeBorderEnabled: true,
  activeBorderOpacity: 0.6,
};
const EFFECTS = { shadow: false, blur: 2, blurEnabled: true, transition: 1, transitionEnabled: true };
/**
 * `fontDependencyIdx` points at the first binary of the node, so settings with this group need a
 * font file beside them.
 */
const FONT = {
  distanceX: 0.1,
  distanceY: 1.5,
  fontSize: 20,
  textAlign: "RIGHT",
  textHeight: 2,
  fontColor: "#070707",
  fontColorEnabled: false,
  fontColorOpacity: 0.7,
  fontHoverOpacity: 0.8,
  fontHoverColor: "#080808",
  fontHoverColorEnabled: true,
  fontFamily: "Lora",
  fontWeight: "700",
  fontDependencyIdx: 0,
};
/**
 * The stored form of one image. The index counts within the node's dependencies: with `textures`
 * passed, `slot(0)` stands for `t0` and `slot(1)` for `t1`.
 */
const slot = (imageDependencyIdx: number) => ({
  version: 2,
  imageDependencyIdx,
  wrapping: 2,
  uv: "texCoords",
  mapping: { repeatX: "2", repeatY: "3", offsetX: "0.5", offsetY: "0", rotation: "90", objectFit: "fill" },
});

const FONT_FILE = new Uint8Array([1, 2, 3]).buffer;
const textures = ["t0", "t1"].map((id) => new LinearGradientTexture(undefined, undefined, id));
const variable = new Variable({ databaseId: "variable", name: "x", input: "1" });
const variants = new ObjectSwitcher("Variants", "variants");
const group = new EmptyObject("Group", "group");
const material = new MaterialPBR("material");

const CHOICE = { sourceIndex: 0, style: "SELECT", displayName: true, autoHide: true };
const SWATCHES = { spacing: 2, swatchSize: 30, swatchPreserveAspectRatio: false, alignment: "center" };
const SWITCHER_STYLES = { ...CSS, ...BORDER, ...FONT, ...BACKGROUND, ...LAYOUT };

/**
 * Reads without binaries, dependencies or references, so an index in the settings finds nothing
 * here.
 */
const readSettings = (type: string, settings: object) =>
  readNode<UserInterface>(widgetNode(type, settings)).settings;

// Each row holds a type, its settings and the objects its indices refer to. The groups are spread
// in the order of the kind's fields, which differs: a text has its classes before the font, a
// button at the very end. An index of -1, as in the colour panel, refers to no object. In the
// object switcher, `sourceIndex` 0 is `variants` and the 1 in `textureRefIndecies` is `group`, the
// item that the image in `slot(0)` belongs to.
it.each<[string, object, { getDatabaseId(): string }[]?]>([
  ["TEXT", { text: "Hello", ...CSS, ...FONT, ...LAYOUT }],
  ["BUTTON", { text: "Buy", ...LAYOUT, ...BACKGROUND, ...BORDER, ...FONT, ...CSS }],
  ["IMAGE", { imageTexture: slot(0), ...BORDER, ...CSS, ...LAYOUT }],
  ["DIVIDER", { ...CSS, ...BACKGROUND, ...LAYOUT }],
  ["EMBED", { type: "code", code: "", url: "https://example.org", ...CSS, ...LAYOUT, ...BORDER }],
  ["COLOR_PANEL", { ...CSS, ...LAYOUT, variableIdx: -1, spacing: 3 }],
  [
    "SLIDER",
    {
      ...CSS,
      ...BACKGROUND,
      ...FOCUS,
      ...LAYOUT,
      variableIdx: 0,
      min: 1,
      max: 9,
      steps: 2,
      knotSize: 5,
      trackColor: "#090909",
      trackEnabled: false,
      trackOpacity: 0.9,
      trackHeight: 6,
    },
    [variable],
  ],
  [
    "INPUT_FILED",
    {
      ...CSS,
      ...BACKGROUND,
      ...BORDER,
      ...LAYOUT,
      ...FONT,
      variableIdx: 0,
      rangeEnabled: true,
      min: 1,
      max: 9,
      steps: 2,
      type: "color",
      colorType: "RGB",
    },
    [variable],
  ],
  [
    "CONTAINER",
    {
      flexDirection: "column",
      alignElements: "CENTER",
      gap: 1,
      wrap: true,
      ...BACKGROUND,
      ...BORDER,
      ...CSS,
      ...LAYOUT,
    },
  ],
  [
    "CUSTOMIZER",
    {
      type: "DOCKED",
      position: "RIGHT",
      margin: [4, 5],
      alignElements: "LEFT_TOP",
      flexDirection: "row",
      gap: 3,
      customCss: '"a { top: 0 }\\nb {}"',
      ...LAYOUT,
      ...BACKGROUND,
      ...BORDER,
      ...EFFECTS,
      ...CSS,
      objectListParentIdx: 0,
    },
    [group],
  ],
  [
    "OBJECT_SWITCHER_DATA",
    { ...CHOICE, ...SWATCHES, imageTextures: [slot(0)], textureRefIndecies: [1], ...SWITCHER_STYLES },
    [variants, group],
  ],
  [
    "MATERIAL_SWITCHER_DATA",
    {
      ...CHOICE,
      includeHidden: true,
      ...SWATCHES,
      textureRefIndecies: [1],
      imageTextures: [slot(0)],
      ...SWITCHER_STYLES,
    },
    [group, material],
  ],
])("writes a %s as it was read", async (type, settings, references = []) => {
  const binaries = "fontFamily" in settings ? [FONT_FILE] : [];
  // The keys stand in the order in which `serializeUserInterface` creates them. `visible` is false
  // because a lost value would be read as true and go unnoticed otherwise.
  const node = {
    name: "Widget",
    type,
    visible: false,
    settings,
    nodeDependencies: "imageTexture" in settings || "imageTextures" in settings ? ["t0"] : [],
    childrenDependencyIndices: [],
    binaryDependencies: binaries.map(() => "font"),
    referenceDependencies: references.map((object) => object.getDatabaseId()),
    instanceId: "instance",
  };
  // Both textures are offered, but the expected node names only `t0`: a dependency that no setting
  // uses must not be saved.
  const saved = writeNode(
    readNode(widgetNode(type, settings, node), { binaries, dependencies: textures, references }),
  );
  // Compares text because `toEqual` ignores the order of keys, which is part of the stored form.
  // The indentation gives each value its own line, so a failure shows the key that differs.
  expect(JSON.stringify(saved.node, null, 1)).toBe(JSON.stringify(node, null, 1));
  expect(await getBytes(saved)).toEqual(binaries);
});

/**
 * Takes the sides clockwise from the top and gives the form that paddings have in read settings,
 * unlike the stored list.
 */
const paddings = (top: number, right: number, bottom: number, left: number) => ({
  paddings: { top, right, bottom, left },
});

// Rows hold a type, stored settings and the part of the result that matters. A named style beats
// single values: `Label` turns the font size 40 into 11, and `LIGHT` turns the border thickness 3
// into 1. The style `constructor` shows that names inherited by plain objects count as unknown, so
// 40 stays. Unusable values give way to defaults: three paddings become 8, 16, 8, 16. A docked
// panel at the top swaps its stored sizes for a fixed height and full width.
it.each<[string, object, object]>([
  [
    "TEXT",
    { text: "Hi", paddings: [4, 8, 4], textHeight: "LOWERCASE" },
    { text: "Hi", ...paddings(8, 16, 8, 16), fontSettings: { textHeight: "LOWERCASE" } },
  ],
  [
    "TEXT",
    { textStyle: "Label", fontSize: 40, textHeight: 7 },
    { fontColor: "#949494", fontSettings: { fontSize: 11, distanceY: 1.18, textHeight: "DEFAULT" } },
  ],
  ["TEXT", { textStyle: "constructor", fontSize: 40 }, { text: "", fontSettings: { fontSize: 40 } }],
  ["SLIDER", { min: null, steps: 5 }, { min: 0, step: 5, trackColor: "#efefef" }],
  [
    "INPUT_FILED",
    { colorType: "", borderColor: "#949494" },
    { colorType: "HEX", borderHoverColor: "#949494" },
  ],
  ["COLOR_PANEL", { height: 10 }, { height: 88 }],
  [
    "IMAGE",
    { imagetype: "COVER", borderRadius: 9 },
    { ...paddings(0, 0, 0, 0), borderRadius: 0, legacy: true },
  ],
  [
    "IMAGE",
    { imagetype: "FIT", paddings: [1, 1, 1, 1], imageDependencyIdx: 0 },
    { ...paddings(8, 16, 8, 16), borderRadius: 4, texture: null },
  ],
  [
    "BUTTON",
    { buttonStyle: "LIGHT", ...BORDER },
    {
      borderColor: "#efefef",
      borderHoverColor: "#d0d0d0",
      borderThickness: 1,
      backgroundHover: "#ffffff",
      fontHoverEnabled: false,
    },
  ],
  [
    "BUTTON",
    { buttonStyle: "NEON" },
    { background: "#252525", borderColor: "#252525", fontColor: "#fcfcfc", fontHoverEnabled: true },
  ],
  ["BUTTON", { buttonStyle: "" }, { background: "#efefef", backgroundHover: "#d0d0d0" }],
  ["CONTAINER", { padding: [0, 1] }, paddings(0, 16, 8, 16)],
  [
    "CUSTOMIZER",
    { paddings: [true, false], allowBackground: false, position: "LEFT" },
    { ...paddings(8, 0, 0, 0), backgroundEnabled: false, shadow: false, position: "LEFT_TOP" },
  ],
  [
    "CUSTOMIZER",
    { type: "DOCKED", position: "TOP", heightType: "FILL", widthType: "HUG" },
    { heightType: "FIXED", widthType: "FILL" },
  ],
  [
    "CUSTOMIZER",
    { type: "DOCKED", position: "CENTER", customCss: "a {}" },
    { position: "LEFT", customCss: "a {}" },
  ],
  [
    "MATERIAL_SWITCHER_DATA",
    { fillColor: "#010101" },
    { borderRadius: 25, fontColor: "#949494", swatchPreserveAspectRatio: false, background: "#ffffff" },
  ],
])("reads the older or incomplete %s %j", (type, stored, expected) => {
  // `toMatchObject` ignores keys that a row leaves out, so a row fails only for the values it
  // names.
  expect(readSettings(type, stored)).toMatchObject(expected);
});

it("hands old links and panels beside triggers over to the interactions", () => {
  const createdInteractionCb = vi.fn();
  const helper = new DataDeserializerHelper({ createdInteractionCb });
  const button = readNode(widgetNode("BUTTON", { href: "https://example.org", appendParameters: true }), {
    helper,
  });
  // An empty link must not create an interaction; the single call expected below belongs to the
  // button.
  readNode(widgetNode("IMAGE", { href: "" }), { helper });
  expect(createdInteractionCb.mock.calls).toEqual([[button, "https://example.org", true]]);

  // The stored visibility is the opposite of what each panel ends up with, so the result can only
  // come from `relativePos`.
  const panels = [
    readNode(widgetNode("CUSTOMIZER", { relativePos: "INTERACTIONS" }, { visible: true }), { helper }),
    readNode(widgetNode("CUSTOMIZER", { relativePos: "CANVAS" }, { visible: false }), { helper }),
  ];
  expect(
    panels.map((panel) => [panel.isVisible(), helper.hasCustomizerRelativeToInteractions(panel)]),
  ).toEqual([
    [false, true],
    [true, false],
  ]);
});

it("shares a font between texts, and goes on without a missing one", () => {
  const warn = vi.spyOn(console, "warn").mockReturnValue();
  const helper = new DataDeserializerHelper();
  // The name identifies the font across nodes, while the binaries belong to a single read.
  const getFont = (name: string, binaries: ArrayBuffer[]) =>
    readNode<TextData>(widgetNode("TEXT", FONT, { binaryDependencies: [name] }), { binaries, helper })
      .settings.font;
  // The left call runs first and hands over the bytes. The second gets the same font object
  // without any bytes, so the helper must have kept it under the name `a`.
  expect(getFont("a", [FONT_FILE])).toBe(getFont("a", []));
  expect(getFont("b", [])?.getFamilyName()).not.toBe("Lora");
  // Only `b` may warn. The 0 in the message is the `fontDependencyIdx` of `FONT`.
  expect(warn.mock.calls).toEqual([["FONT LOADER: Binary with index 0 is missing."]]);
});

describe("swatches", () => {
  // Images and items pair up by position: `t0` belongs to the first index in `textureRefIndecies`,
  // `t1` to the second. The indices count within `references`, whose first entry is the source.
  const readSwitcher = (type: string, textureRefIndecies: number[], references?: unknown[]) =>
    readNode<ObjectSwitcherData>(
      widgetNode(type, { sourceIndex: 0, textureRefIndecies, imageTextures: [slot(0), slot(1)] }),
      {
        dependencies: textures,
        references,
      },
    );

  it("wait for their items", () => {
    const { settings } = readSwitcher("OBJECT_SWITCHER_DATA", [1, 2]);
    // Without references no item is known, so the pairs are kept aside in their order instead of
    // being dropped.
    expect(settings.__preloadedPreviewConfigs__?.map((config) => config?.texture)).toEqual(textures);
  });

  it("stay with their items when another is missing", () => {
    const info = vi.spyOn(console, "info").mockReturnValue();
    const switcher = readSwitcher("OBJECT_SWITCHER_DATA", [1, 2], [group, null, group]);
    // Index 1 finds null and index 2 finds `group`, so `t1` remains. Closing the gap before
    // pairing would give `t0` to the group.
    expect(switcher.settings.getTextures()).toEqual([textures[1]]);
    expect([switcher.getReferenceObject(), switcher.settings.__preloadedPreviewConfigs__]).toEqual([
      null,
      undefined,
    ]);
    expect(info.mock.calls).toEqual([
      ["ObjectSwitcherData: skipped incomplete preview pairs while loading swatches"],
    ]);
  });

  it.each([
    ["OBJECT_SWITCHER_DATA", 0],
    ["MATERIAL_SWITCHER_DATA", 1],
  ])("of a %s keep one image per item", (type, kept) => {
    // Both images name item 1, the material. The object switcher keeps the first, `t0`, and the
    // material switcher the last, `t1`.
    expect(readSwitcher(type, [1, 1], [null, material]).settings.getPreviewConfig(material)?.texture).toBe(
      textures[kept],
    );
  });
});
