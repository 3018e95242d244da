/*
 * Builds the captioned controls and panels that accompany a sample's 3D scene. A control starts as
 * a bare engine widget: widget merges settings into it and adds children, sized sets its font,
 * bound ties it to a variable, switcher, object or selection, and labelled stacks a caption above
 * it. The panel functions wrap finished controls in a Customizer. These helpers change the element
 * they are given and return it, so calls nest from the inside out. The style constants are copied
 * key by key into each widget and stay unchanged.
 */
import { Vector2 } from "../../engine/core/math";
import type { LibraryObject } from "../../engine/core/model/libraryObject";
import type { Variable } from "../../engine/expressions/variable";
import type { ObjectSwitcher } from "../../engine/scene/groups/objectSwitcher";
import type { Plugin } from "../../engine/scene/plugin/plugin";
import type { PluginSelection } from "../../engine/scene/selection/pluginSelection";
import type { UserInterface } from "../../engine/ui/model/userInterface";
import { ButtonData } from "../../engine/ui/model/widgets/buttonData";
import { ContainerData } from "../../engine/ui/model/widgets/containerData";
import { Customizer } from "../../engine/ui/model/widgets/customizer";
import { CustomizerSettings } from "../../engine/ui/model/widgets/customizerSettings";
import { InputFieldData } from "../../engine/ui/model/widgets/inputFieldData";
import { MaterialSwitcherData } from "../../engine/ui/model/widgets/materialSwitcherData";
import { ObjectSwitcherData } from "../../engine/ui/model/widgets/objectSwitcherData";
import { SliderData } from "../../engine/ui/model/widgets/sliderData";
import { TextData } from "../../engine/ui/model/widgets/textData";
import { times } from "./curves";
import { BOLD, REGULAR } from "./objects";

const INK = "#1f2326";
const MUTED = "#6b7075";
const LINE = "#dfe0e1";
const PAPER = "#ffffff";
const BARE = { paddingX: 0, paddingY: 0 };
/**
 * Later keys win in these spreads. Text fields and object switchers take this look as it is, while
 * button lays its fill and font colours over it.
 */
const FIELD = { ...BARE, height: 36, borderRadius: 8, borderColor: LINE, activeBorderColor: INK };

/**
 * The merge is shallow: a nested object in `settings` would replace the element's own instance,
 * which is why sized merges fontSettings separately. Children are added in argument order.
 */
export function widget<Kind extends UserInterface>(
  element: Kind,
  settings: Partial<Kind["settings"]>,
  ...children: UserInterface[]
): Kind {
  Object.assign(element.settings, settings);
  for (const child of children) element.setChild(child);
  return element;
}

export function sized<Kind extends TextData | ButtonData | InputFieldData | ObjectSwitcherData>(
  element: Kind,
  fontSize = 13,
) {
  // Fills in the font only where none is set, so the BOLD that heading passes through text
  // survives. The font size and line distance are overwritten in any case.
  element.settings.font ??= REGULAR;
  Object.assign(element.settings.fontSettings, { fontSize, distanceY: 1.4 });
  return element;
}

export function bound<Kind extends UserInterface>(element: Kind, reference: LibraryObject): Kind {
  element.setReferenceObject(reference);
  return element;
}

export const column = (gap: number, ...children: UserInterface[]) =>
  widget(new ContainerData(), { ...BARE, flexDirection: "column", gap }, ...children);

/** A `{formula}` in the text shows its value. */
export function text(content: string, fontSize: number, settings: Partial<TextData["settings"]>): TextData {
  // Each opening brace gains a dollar sign, so "{brightness} %" becomes "${brightness} %". A label
  // must therefore not contain "${" already. The caller's settings come last and can override the
  // padding.
  return sized(
    widget(new TextData(), { ...BARE, expressionInput: content.replaceAll("{", "${"), ...settings }),
    fontSize,
  );
}

function labelled(label: string, control: UserInterface): ContainerData {
  // The name drops everything from the middle dot on, with the spaces before it: "750 ml · cap" is
  // named "750 ml". The caption keeps the whole label.
  control.setName(label.replace(/ *·.*/, ""));
  return column(8, text(label, 12, { fontColor: MUTED }), control);
}

export function heading(title: string, subtitle: string, fontSize = 20): ContainerData {
  return column(
    2,
    text(title, fontSize, { font: BOLD, fontColor: INK }),
    text(subtitle, 13, { fontColor: MUTED }),
  );
}

/** Offers the materials of an object, or of everything in a group or selection. */
export function swatches(label: string, object: Plugin | PluginSelection): ContainerData {
  const look = { ...BARE, swatchSize: 34, borderRadius: 17, borderThickness: 2, activeBorderColor: INK };
  // The choice also holds for the variants that aren't on show.
  const settings = { ...look, borderColor: PAPER, includeHidden: true };
  return labelled(label, bound(widget(new MaterialSwitcherData(), settings), object));
}

export function choice(label: string, switcher: ObjectSwitcher): ContainerData {
  return labelled(label, bound(sized(widget(new ObjectSwitcherData(), FIELD)), switcher));
}

/**
 * When `step` is left out, the spread adds no such key and the slider keeps its own default.
 */
export function slider(
  label: string,
  variable: Variable,
  range: { min: number; max: number; step?: number },
) {
  const look = {
    ...BARE,
    knotSize: 16,
    trackHeight: 4,
    trackColor: LINE,
    background: INK,
    backgroundFocus: INK,
  };
  return labelled(label, bound(widget(new SliderData(), { ...look, ...range }), variable));
}

export function textField(label: string, variable: Variable): ContainerData {
  return labelled(label, bound(sized(widget(new InputFieldData(), FIELD)), variable));
}

/** A `{formula}` in the label shows its value. */
export function button(label: string): ButtonData {
  const look = { ...FIELD, background: INK, backgroundHover: "#3d4347", fontColor: PAPER, font: BOLD };
  const element = sized(widget(new ButtonData(), { ...look, expressionInput: label.replaceAll("{", "${") }));
  // Unlike in labelled, the name keeps the whole label, including a formula in braces.
  element.setName(label);
  return element;
}

/**
 * `as const` keeps the literal type of alignElements, which would otherwise widen to string.
 */
const CARD = { background: PAPER, borderRadius: 16, alignElements: "LEFT_TOP" } as const;

/** Floats beside the product. */
export function floatingPanel(...children: UserInterface[]): Customizer {
  // The margin is created on each call, so no two panels share one Vector2.
  const look = { ...CARD, width: 248, paddingX: 20, paddingY: 20, gap: 20, margin: new Vector2(24, 24) };
  return widget(new Customizer(), { ...look, position: "RIGHT_CENTER" }, ...children);
}

/** Lies below the product, with two controls in each row. */
export function bottomPanel(...controls: UserInterface[]): Customizer {
  // Rounding up gives an odd last control its own row: five controls make three rows, and the last
  // slice holds one.
  const rows = times(Math.ceil(controls.length / 2), (i) => {
    const pair = controls.slice(2 * i, 2 * i + 2);
    // Labels line up; a button has none.
    const alignElements = pair.some((control) => control instanceof ButtonData) ? "LEFT_CENTER" : "LEFT_TOP";
    return widget(new ContainerData(), { ...BARE, gap: 20, alignElements }, ...pair);
  });
  const look = { ...CARD, borderRadius: 0, paddingX: 16, paddingY: 16, gap: 16 };
  return widget(
    new Customizer(new CustomizerSettings("DOCKED")),
    { position: "BOTTOM", heightType: "HUG", ...look },
    ...rows,
  );
}

/** Stands beside the product, over the full height. */
export function sidePanel(...controls: UserInterface[]): Customizer {
  // CARD brings LEFT_TOP along, so LEFT_CENTER has to follow the spread of `look` below to take
  // effect.
  const look = { ...CARD, borderRadius: 0, width: 240, paddingX: 16, paddingY: 16, gap: 16 };
  return widget(
    new Customizer(new CustomizerSettings("DOCKED")),
    { ...look, position: "RIGHT", alignElements: "LEFT_CENTER" },
    ...controls,
  );
}

export function noteCard(title: string, note: string): Customizer {
  const look = { ...CARD, borderRadius: 12, width: 220, paddingX: 16, paddingY: 14 };
  return widget(new Customizer(), look, heading(title, note, 14));
}
