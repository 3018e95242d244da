/*
 * Describes how each group of styles is stored, as tables that the widget serializers combine. A
 * field pairs a stored key with a way to write it from the settings and a way to read it back, and
 * the key often differs from the setting's name. Fonts are the exception to plain values: their
 * file goes to the binaries, with an index left in the record. The conversion of text heights also
 * serves the 3D text.
 */
import { SerializationError } from "../../core/files/serializationError";
import { TEXT_HEIGHT } from "../../core/settings/fontSettings";
import type {
  CssBgLayout,
  CssBorderLayout,
  CssEffectBorderBgLayout,
  CssFontLayout,
  CssLayout,
} from "../../ui/model/compositions";
import type { Paddings } from "../../ui/model/mixins/layoutMixin";
import { converted, type Field, inline, plain, storedField } from "../records/fieldTable";
import type { WidgetField } from "./widgetSerializer";

// The stored form of each group of styles. An element stores the keys of all its groups side by side.

type Layout = InstanceType<typeof CssLayout>;
type Background = InstanceType<typeof CssBgLayout>;
type Border = InstanceType<typeof CssBorderLayout>;
type Effects = InstanceType<typeof CssEffectBorderBgLayout>;
type Fonts = InstanceType<typeof CssFontLayout>;

/** A value that may be null, and is only written for some settings. */
function optional<Settings>(
  name: keyof Settings & string,
  isWritten: (settings: Settings) => unknown,
  key: string = name,
): Field<Settings> {
  // Reading tests for undefined only, so that a stored null, false or 0 still reaches the setting.
  // A key that is absent leaves the setting as it was.
  return {
    key,
    write: (settings) => (isWritten(settings) ? settings[name] : undefined),
    read: ({ [key]: stored }, settings) => {
      if (stored !== undefined) settings[name] = stored as Settings[typeof name];
    },
  };
}

/**
 * Writing copies the list, so later changes to the element's classes don't reach a node that is
 * already built.
 */
export const CSS_FIELDS: readonly Field<Layout>[] = [
  storedField<Layout, string[]>(
    "classList",
    ({ classList }) => [...classList],
    (classList, settings) => {
      settings.classList = classList;
    },
  ),
];

export const LAYOUT_FIELDS: readonly Field<Layout>[] = [
  plain("width"),
  plain("widthType"),
  plain("height"),
  plain("heightType"),
  plain("borderRadius"),
  storedField<Layout, number[]>(
    "paddings",
    ({ paddings: { top, right, bottom, left } }) => [top, right, bottom, left],
    (stored, settings) => {
      // Only the form with four sides is accepted, in the order top, right, bottom, left. Old
      // panels store two switches under this same key, and the length is what tells the forms
      // apart; those are left to oldPaddingSwitches.
      if (!Array.isArray(stored) || stored.length !== 4) return;
      const [top, right, bottom, left] = stored;
      settings.paddings = { top, right, bottom, left } satisfies Paddings;
    },
  ),
];

const OLD_PADDING = 8;

/** Older panels and containers have two switches, for a padding at the top and one at the bottom. */
export function oldPaddingSwitches(key: string): Field<Layout> {
  return storedField<Layout, unknown[]>(key, undefined, (stored, settings) => {
    if (!Array.isArray(stored) || stored.length !== 2) return;
    // [true, false] gives 8 at the top and 0 at the bottom.
    const [top, bottom] = stored.map((isOn) => (isOn ? OLD_PADDING : 0));
    // Left and right keep their values, as the switches say nothing about them.
    settings.paddings = { ...settings.paddings, top, bottom };
  });
}

/**
 * Decides for all three focus keys together, so a node has either the whole group or none of it.
 */
const hasFocus = (settings: Background) => settings.saveBackgroundFocus;

export const BACKGROUND_FIELDS: readonly Field<Background>[] = [
  plain("background", "fillColor"),
  plain("backgroundEnabled", "fillColorEnabled"),
  plain("backgroundOpacity", "fillOpacity"),
  plain("backgroundHover", "hoverColor"),
  plain("backgroundHoverEnabled", "hoverColorEnabled"),
  plain("backgroundHoverOpacity", "hoverOpacity"),
  optional("backgroundFocus", hasFocus, "focusColor"),
  optional("backgroundFocusEnabled", hasFocus, "focusColorEnabled"),
  optional("backgroundFocusOpacity", hasFocus, "focusColorOpacity"),
];

/**
 * The colour itself is the switch: without one, the enabled flag and the opacity aren't written
 * either.
 */
const hasActiveBorder = (settings: Border) => settings.activeBorderColor;

export const BORDER_FIELDS: readonly Field<Border>[] = [
  plain("borderThickness"),
  plain("borderColor"),
  plain("borderColorEnabled"),
  plain("borderOpacity"),
  {
    key: "borderHoverColor",
    write: (settings) => settings.borderHoverColor,
    // Older nodes have one colour for both states.
    read: ({ borderHoverColor, borderColor }, settings) => {
      // A node with a borderColor of "#ff0000" and no hover colour gets "#ff0000" for both. If
      // both are missing or empty, the setting keeps its value.
      settings.borderHoverColor = (borderHoverColor || borderColor || settings.borderHoverColor) as string;
    },
  },
  plain("borderHoverEnabled", "borderHoverColorEnabled"),
  plain("borderHoverOpacity"),
  optional("activeBorderColor", hasActiveBorder),
  optional("activeBorderEnabled", hasActiveBorder),
  optional("activeBorderOpacity", hasActiveBorder),
];

export const EFFECTS_FIELDS: readonly Field<Effects>[] = [
  plain("shadow"),
  plain("blur"),
  plain("blurEnabled"),
  plain("transition"),
  plain("transitionEnabled"),
];

/** By their stored numbers. */
const TEXT_HEIGHTS = [
  TEXT_HEIGHT.DEFAULT,
  TEXT_HEIGHT.CAMELCASE,
  TEXT_HEIGHT.UPPERCASE,
  TEXT_HEIGHT.LOWERCASE,
];

/** Takes a stored number or a name; anything else is the default. */
export function IndexToTextHeight(index: unknown): TEXT_HEIGHT {
  // The position in the list is the stored number, so reordering the list would change the meaning
  // of saved files. 2 gives UPPERCASE, and so does that name itself; 7 matches nothing and gives
  // DEFAULT.
  return TEXT_HEIGHTS.find((name, i) => index === i || index === name) ?? TEXT_HEIGHT.DEFAULT;
}

export function TextHeightToIndex(height: unknown): number {
  // Going through IndexToTextHeight first makes sure that the value is in the list, so an unknown
  // height is stored as 0 and never as -1.
  return TEXT_HEIGHTS.indexOf(IndexToTextHeight(height));
}

const FONT_FILE: WidgetField<Fonts> = {
  key: "fontDependencyIdx",
  // The name and the blob are pushed to two lists, and one index has to serve both, so the lists
  // must be equally long beforehand. With two binaries already there, the font gets index 2.
  write: ({ font }, { node, binaries, helper }) => {
    if (font === null) return -1;
    const { binaryDependencyFileName: id, binaryDependencyPromiseBlob: blob } = helper.serializeFont(
      font,
      true,
    );
    // Stops the save, since the index would otherwise point to no file.
    if (!blob) throw new SerializationError(`Font binary is missing for font id ${id}`);
    node.binaryDependencies.push(id);
    return binaries.push(blob) - 1;
  },
  read: (record, settings, { node, binaries, helper }) => {
    const { fontFamily, fontWeight, fontDependencyIdx } = record as {
      fontFamily?: string;
      fontWeight?: string;
      fontDependencyIdx?: number;
    };
    const index = fontDependencyIdx ?? -1;
    // The family and weight have no reader of their own; they are used here, together with the
    // index, to find the font. If none is found, the font already in the settings stays.
    settings.font =
      helper.deserializeFont(fontFamily, fontWeight, index, node.binaryDependencies, binaries) ??
      settings.font;
  },
};

/**
 * The family and weight are written for the benefit of FONT_FILE, which reads them back. A null
 * font gives undefined for both.
 */
export const FONT_FIELDS: readonly WidgetField<Fonts>[] = [
  ...inline(
    ({ fontSettings }: Fonts) => fontSettings,
    [
      plain("distanceX"),
      plain("distanceY"),
      plain("fontSize"),
      plain("textAlign"),
      converted("textHeight", TextHeightToIndex, IndexToTextHeight),
    ],
  ),
  plain("fontColor"),
  plain("fontColorEnabled"),
  plain("fontColorOpacity"),
  plain("fontHoverOpacity"),
  plain("fontHoverColor"),
  plain("fontHoverEnabled", "fontHoverColorEnabled"),
  { key: "fontFamily", write: ({ font }) => font?.getFamilyName() },
  { key: "fontWeight", write: ({ font }) => font?.getWeight() },
  FONT_FILE,
];
