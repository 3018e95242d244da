/*
 * Saves and loads the slider, the input field and the colour widget, each described by a table of
 * fields that its constructor hands to the base serializer. The variable that a widget is bound to
 * is stored as an index into the node's reference dependencies. That index is written along with
 * the other fields but resolved separately, in loadReferences.
 */
import { ColorMode } from "../../core/enums";
import { Variable } from "../../expressions/variable";
import type { UserInterface } from "../../ui/model/userInterface";
import { ColorData, ColorDataSettings } from "../../ui/model/widgets/colorData";
import { InputFieldData, InputFieldDataSettings } from "../../ui/model/widgets/inputFieldData";
import { SliderData, SliderDataSettings } from "../../ui/model/widgets/sliderData";
import { type Dependencies, getDependency, getOrAddDependencyIndex } from "../nodeRecord";
import { converted, plain } from "../records/fieldTable";
import { BACKGROUND_FIELDS, BORDER_FIELDS, CSS_FIELDS, FONT_FIELDS, LAYOUT_FIELDS } from "./styleFields";
import type { UserInterfaceNode } from "./userInterfaceNode";
import { type WidgetField, WidgetSerializer } from "./widgetSerializer";

// The widgets that show and change a variable.

const VARIABLE: WidgetField<unknown> = {
  key: "variableIdx",
  // There is no read here, because the index means nothing until the references are available;
  // loadReferences looks it up.
  write: (_settings, { element, node }) =>
    getOrAddDependencyIndex(element.getReferenceObject(), node.referenceDependencies),
};

abstract class BoundWidgetSerializer<Kind extends UserInterface> extends WidgetSerializer<Kind> {
  /**
   * The cast hides that the index may be undefined, as it is for a node without settings or
   * without a variable.
   */
  override loadReferences(node: UserInterfaceNode, element: Kind, references: Dependencies): void {
    element.setReferenceObject(getDependency(references, node.settings?.variableIdx as number, Variable));
  }
}

/**
 * The setting is called step but its stored key is "steps", the same key that the input field uses
 * for its own steps.
 */
export class SliderDataSerializer extends BoundWidgetSerializer<SliderData> {
  constructor() {
    super(SliderData, SliderDataSettings, [
      ...CSS_FIELDS,
      ...BACKGROUND_FIELDS,
      ...LAYOUT_FIELDS,
      VARIABLE,
      plain("min"),
      plain("max"),
      plain("step", "steps"),
      plain("knotSize"),
      plain("trackColor"),
      plain("trackEnabled"),
      plain("trackOpacity"),
      plain("trackHeight"),
    ]);
  }
}

/**
 * Used for writing and reading alike, so a falsy mode from either side becomes HEX.
 */
const orHex = (mode: ColorMode): ColorMode => mode || ColorMode.HEX;

export class InputFieldDataSerializer extends BoundWidgetSerializer<InputFieldData> {
  constructor() {
    super(InputFieldData, InputFieldDataSettings, [
      ...CSS_FIELDS,
      ...BACKGROUND_FIELDS,
      ...BORDER_FIELDS,
      ...LAYOUT_FIELDS,
      ...FONT_FIELDS,
      VARIABLE,
      plain("rangeEnabled"),
      plain("min"),
      plain("max"),
      plain("steps"),
      plain("inputType", "type"),
      converted("colorType", orHex, orHex),
    ]);
  }
}

export class ColorDataSerializer extends BoundWidgetSerializer<ColorData> {
  constructor() {
    super(ColorData, ColorDataSettings, [...CSS_FIELDS, ...LAYOUT_FIELDS, VARIABLE, plain("spacing")]);
  }
}
