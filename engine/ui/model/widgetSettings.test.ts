/*
 * Checks the settings of the widgets from outside: which style groups each kind carries, what
 * assignments do to odd or repeated values, and which changes are emitted. Most cases record
 * `sigChange` of one object, assign fields, and compare both the emitted payloads and the values
 * read back. `takeChanges` returns what was emitted since its last call, so the order of
 * assignments and calls matters within a test.
 */
import { expect, it } from "vitest";
import { SettingsType } from "../../core/enums";
import { recordChanges } from "../../core/testing/recordChanges";
import { QeltFont } from "./qeltFont";
import { MIXIN_TYPE } from "./vocabulary";
import { ButtonDataSettings } from "./widgets/buttonData";
import { ColorDataSettings } from "./widgets/colorData";
import { ContainerDataSettings } from "./widgets/containerData";
import { CustomizerSettings } from "./widgets/customizerSettings";
import { DividerDataSettings } from "./widgets/dividerData";
import { EmbedDataSettings } from "./widgets/embedData";
import { ImageDataSettings } from "./widgets/imageData";
import { InputFieldDataSettings } from "./widgets/inputFieldData";
import { MaterialSwitcherDataSettings } from "./widgets/materialSwitcherData";
import { ObjectSwitcherDataSettings } from "./widgets/objectSwitcherData";
import { SliderDataSettings } from "./widgets/sliderData";
import { TextDataSettings } from "./widgets/textData";

const { BACKGROUND, BORDER, CSS, EFFECTS, FONT, LAYOUT } = MIXIN_TYPE;

it.each([
  [TextDataSettings, [LAYOUT, FONT, CSS]],
  [SliderDataSettings, [LAYOUT, BACKGROUND, CSS]],
  [ContainerDataSettings, [LAYOUT, BACKGROUND, BORDER, CSS]],
  [CustomizerSettings, [LAYOUT, BACKGROUND, BORDER, EFFECTS, CSS]],
  [ObjectSwitcherDataSettings, [LAYOUT, FONT, BACKGROUND, BORDER, CSS]],
  [MaterialSwitcherDataSettings, [LAYOUT, FONT, BACKGROUND, BORDER, CSS]],
  [InputFieldDataSettings, [LAYOUT, FONT, BACKGROUND, BORDER, CSS]],
  [ImageDataSettings, [LAYOUT, BORDER, CSS]],
  [EmbedDataSettings, [LAYOUT, BORDER, CSS]],
  [DividerDataSettings, [LAYOUT, BACKGROUND, CSS]],
  [ColorDataSettings, [LAYOUT, CSS]],
  [ButtonDataSettings, [LAYOUT, FONT, BACKGROUND, BORDER, CSS]],
] as const)("%o carry their style groups and travel whole", (Settings, groups) => {
  const settings = new Settings();
  // A group marks the settings with a key named after its type, which `canHaveFont` of an element
  // relies on too. The enumeration lists its types alphabetically, so sorting the expected groups
  // gives the same order.
  const carried = Object.values(MIXIN_TYPE).filter((type) => type in settings);
  expect(carried).toEqual([...groups].sort());

  settings.classList = ["b", "a"];
  settings.paddingX = 3;
  const clone = settings.clone();
  expect([clone.constructor, clone.classList, clone.paddingX]).toEqual([Settings, ["b", "a"], 3]);
  const takeChanges = recordChanges(settings.sigChange);
  clone.setWidth(5, true);
  // The first copy emits once for all groups together. The second finds equal settings and returns
  // before it emits.
  settings.copy(clone as never);
  settings.copy(clone as never);
  expect([takeChanges().length, settings.width]).toEqual([1, 5]);
});

it("emits only what really changes", () => {
  const settings = new CustomizerSettings();
  const takeChanges = recordChanges(settings.sigChange);
  // Emits nothing, because the blur is 10 already.
  settings.blur = 10;
  // `Object.assign` gets values past the types that a setter would reject at compile time. The
  // blur stays 10 and the border keeps its colour.
  Object.assign(settings, { blur: "null", borderColor: null, background: "", transition: undefined });
  expect([takeChanges(), settings.blur, settings.borderColor]).toEqual([[], 10, "#fcfcfc"]);
  settings.blur = 0;
  settings.shadow = false;
  // Unlike `borderColor`, the colours of the active and focused states accept `null`. With the
  // blur of 0 and the shadow of `false`, that makes four changes, so falsy values count as real
  // ones.
  settings.activeBorderColor = null;
  settings.backgroundFocus = null;
  expect(takeChanges()).toEqual(Array(4).fill(settings));
  expect([settings.blur, settings.shadow, settings.activeBorderColor]).toEqual([0, false, null]);
});

it("keeps heights above the least one, and paddings to itself", () => {
  const settings = new EmbedDataSettings();
  const takeChanges = recordChanges(settings.sigChange);
  settings.height = 10;
  settings.height = 24;
  // A higher minimum leaves the present height at 24. It applies when a height is next assigned,
  // which is why 30 becomes 50 below.
  settings.minHeight = 50;
  expect([takeChanges().length, settings.height]).toEqual([2, 24]);
  settings.height = 30;
  expect([takeChanges().length, settings.height]).toEqual([1, 50]);
  // With `true` the setter emits nothing and goes below the minimum of 50. `layoutCopy` then
  // carries the 7 over as it is.
  settings.setHeight(7, true);
  const other = new EmbedDataSettings();
  other.layoutCopy(settings);
  expect([takeChanges(), other.height]).toEqual([[], 7]);

  settings.paddings = { top: 8, right: 16, bottom: 8, left: 16 };
  // The getter hands out a copy, so the 99 never reaches the settings.
  Object.assign(settings.paddings, { left: 99 });
  expect([takeChanges(), settings.paddingX, settings.paddingY]).toEqual([[], 16, 8]);
  // `paddingX` stands for left and right together and has no value while they differ, here 2 and
  // 1. Assigning 12 sets both and leaves top and bottom at 8; assigning it again is silent.
  settings.paddings = { top: 8, right: 1, bottom: 8, left: 2 };
  expect(settings.paddingX).toBeUndefined();
  settings.paddingX = 12;
  settings.paddingX = 12;
  expect([takeChanges().length, settings.paddings]).toEqual([2, { top: 8, right: 12, bottom: 8, left: 12 }]);
});

it("cleans class names, whose order doesn't matter", () => {
  const settings = new ColorDataSettings();
  const takeChanges = recordChanges(settings.sigChange);
  // Characters other than plain letters are taken out of these names, not replaced. "x " then
  // repeats "x", while "-" and "é" have nothing left, so four of the seven names remain.
  const names = [" my-class ", "two words", "Btn.Primary", "x", "x ", "-", "é"];
  settings.classList = names;
  settings.classList = names;
  // `null` leaves the list as it is; the empty array further down is what clears it.
  settings.classList = null;
  expect(takeChanges().length).toBe(2);
  expect(settings.classList).toEqual(["myclass", "twowords", "BtnPrimary", "x"]);
  const other = new ColorDataSettings();
  other.classList = settings.classList.toReversed();
  expect(settings.equals(other)).toBe(true);
  settings.classList = [];
  expect([takeChanges().length, settings.classList, settings.equals(other)]).toEqual([1, [], false]);
});

it("shares fonts, and emits changes of the typography on their own", () => {
  const settings = new InputFieldDataSettings();
  const other = new InputFieldDataSettings();
  const takeChanges = recordChanges(settings.sigChange);
  expect([settings.font, settings.fontSettings.fontSize, settings.equals(other)]).toEqual([null, 11, true]);
  const font = new QeltFont("a.woff", "A", "700");
  settings.font = font;
  settings.font = font;
  // A font can be replaced but not removed this way: the former one is still there below.
  settings.font = null;
  settings.fontColor = "";
  settings.fontSettings.fontSize = 20;
  // Only the new font is reported as "binary", which an element turns into `SETTINGS_BINARY`. The
  // font size emits the settings themselves.
  expect(takeChanges()).toEqual([{ s: settings, data: "binary" }, settings]);
  expect([settings.font, settings.fontColor]).toEqual([font, "#252525"]);

  other.font = new QeltFont("b.woff", "A", "700");
  other.fontSettings.fontSize = 20;
  // The two fonts count as equal although their first arguments differ, but the settings tell them
  // apart. Otherwise the copy below would keep the former font.
  expect([font.equals(other.font!), settings.fontsEquals(other)]).toEqual([true, false]);
  settings.copy(other);
  other.max = 7;
  settings.copy(other);
  other.fontSettings.fontSize = 30;
  settings.fontsCopy(other);
  // One payload for each copy: the other font, then `max`, then the font size, which `fontsCopy`
  // emits without the help of `copy`.
  expect(takeChanges()).toEqual([{ s: settings, data: "binary" }, settings, settings]);
});

it("lets go of the expression of settings that merely carry values", () => {
  const settings = new TextDataSettings();
  settings.expressionInput = "Hello";
  // This type disposes of the expression, but its input stays behind as a plain value, from which
  // the target below gets its text.
  const carrier = settings.clone().setType(SettingsType.SET__DATA_TRANSFER);
  expect(carrier.expression.errors).toEqual(["Internal Error: Expression was already disposed."]);
  const target = new TextDataSettings();
  target.copy(carrier);
  expect([target.expressionInput, target.text]).toEqual(["Hello", "Hello"]);
});

it("keeps panels to the positions and sizes of their type", () => {
  const { FLOATING, DOCKED } = { FLOATING: "FLOATING", DOCKED: "DOCKED" } as const;
  // Puts the fields that depend on each other into one line, in the order type, position, width,
  // height, background.
  const read = ({ type, position, widthType, heightType, backgroundEnabled }: CustomizerSettings) =>
    [type, position, widthType, heightType, backgroundEnabled].join(" ");
  const panel = new CustomizerSettings();
  const takeChanges = recordChanges(panel.sigChange);
  panel.backgroundEnabled = false;
  // A side is for docked panels, so this floating one ignores it. The two changes are the
  // background and the grid cell.
  panel.position = "LEFT";
  panel.position = "RIGHT_BOTTOM";
  expect(takeChanges().length).toBe(2);
  expect(read(panel)).toBe("FLOATING RIGHT_BOTTOM FIXED HUG false");
  // One assignment moves the panel to the left side, fills the height and turns the background on
  // again, yet emits a single change.
  panel.type = DOCKED;
  expect(takeChanges()).toEqual([panel]);
  expect(read(panel)).toBe("DOCKED LEFT FIXED FILL true");
  panel.position = "RIGHT_BOTTOM";
  panel.position = "TOP";
  // Docking at the top swaps the dimensions: the width now fills and the height is fixed.
  expect(read(panel)).toBe("DOCKED TOP FILL FIXED true");
  // Neither this height nor the missing background takes effect on a docked panel, as the copy
  // below shows.
  panel.heightType = "HUG";
  panel.backgroundEnabled = false;
  expect(panel.clone().equals(panel)).toBe(true);

  takeChanges();
  const floating = new CustomizerSettings(FLOATING);
  const takeCopies = recordChanges(floating.sigChange);
  floating.copy(panel);
  expect(read(floating)).toBe("DOCKED TOP FILL FIXED true");
  // A copy that changes the type emits a record of its own instead of the settings.
  expect(takeCopies()).toEqual([{ self: floating, typeChange: true }]);
  // Writes to a copy of the margin, so the 16 stays. Assigning an equal margin is silent as well.
  floating.margin.x = 99;
  floating.margin = floating.margin.clone();
  floating.customCss = "";
  expect([floating.margin.x, takeCopies()]).toEqual([16, []]);
});
