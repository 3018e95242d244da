import { Vector2 } from "../../core/math";
import { sceneObjects } from "../../core/model/sceneObjects";
import { Plugin } from "../../scene/plugin/plugin";
import { CUSTOMIZER_TYPE } from "../../ui/model/vocabulary";
import { ContainerData, ContainerDataSettings } from "../../ui/model/widgets/containerData";
import { Customizer } from "../../ui/model/widgets/customizer";
import { CustomizerSettings } from "../../ui/model/widgets/customizerSettings";
import { type Dependencies, getDependency, getOrAddDependencyIndex } from "../nodeRecord";
import { converted, plain, storedField } from "../records/fieldTable";
import { deserializeVector2, type StoredVector2, serializeVector2 } from "../records/valueEncodings";
import {
  BACKGROUND_FIELDS,
  BORDER_FIELDS,
  CSS_FIELDS,
  EFFECTS_FIELDS,
  LAYOUT_FIELDS,
  oldPaddingSwitches,
} from "./styleFields";
import type { UserInterfaceNode } from "./userInterfaceNode";
import { type WidgetField, type WidgetLoading, WidgetSerializer } from "./widgetSerializer";

// The elements that hold others.

/** The sheet is stored as a JSON string inside the JSON. One that isn't is taken as it stands. */
function parseCustomCss(stored: string): string {
  try {
    const sheet: unknown = JSON.parse(stored);
    return typeof sheet === "string" ? sheet : "";
  } catch {
    return String(stored);
  }
}

const CUSTOMIZER_FIELDS: readonly WidgetField<CustomizerSettings>[] = [
  // Type and position come first: setting them resets the layout.
  converted("type", String, (type: CUSTOMIZER_TYPE) => type || CUSTOMIZER_TYPE.FLOATING),
  plain("position"),
  converted("margin", serializeVector2, (stored: StoredVector2) => deserializeVector2(new Vector2(), stored)),
  plain("alignElements"),
  plain("flexDirection"),
  plain("gap"),
  converted("customCss", (sheet: string) => JSON.stringify(sheet.trim()), parseCustomCss),
  ...LAYOUT_FIELDS,
  ...BACKGROUND_FIELDS,
  ...BORDER_FIELDS,
  ...EFFECTS_FIELDS,
  ...CSS_FIELDS,
  {
    key: "objectListParentIdx",
    // 0 also without a parent.
    write: (_settings, { element, node }) =>
      Math.max(getOrAddDependencyIndex(element.getObjectListParent(), node.referenceDependencies), 0),
  },
  // Only older nodes have these.
  storedField<CustomizerSettings, unknown>("allowBackground", undefined, (isAllowed, settings) => {
    if (isAllowed !== false) return;
    settings.backgroundEnabled = false;
    settings.shadow = false;
  }),
  oldPaddingSwitches("paddings"),
];

export class CustomizerSerializer extends WidgetSerializer<Customizer> {
  constructor() {
    super(Customizer, CustomizerSettings, CUSTOMIZER_FIELDS);
  }

  protected override applySettings(settings: CustomizerSettings, loading: WidgetLoading<Customizer>): void {
    const { element, node, helper } = loading;
    // A copy that changes the type would reset the layout and ask for a new name.
    element.settings.type = settings.type;
    super.applySettings(settings, loading);

    // Older panels that open beside the trigger of an interaction are hidden until then.
    const relativePos = node.settings?.relativePos;
    if (relativePos) element.setVisible(relativePos !== "INTERACTIONS");
    if (relativePos === "INTERACTIONS") helper.addCustomizerToListOfRelativeToInteractions(element);
  }

  override loadReferences(node: UserInterfaceNode, customizer: Customizer, references: Dependencies): void {
    const parent = getDependency(references, node.settings?.objectListParentIdx as number, Plugin);
    customizer.setObjectListParent(parent?.getType() === sceneObjects.EMPTY_OBJECT ? parent : null);
  }
}

export class ContainerDataSerializer extends WidgetSerializer<ContainerData> {
  constructor() {
    super(ContainerData, ContainerDataSettings, [
      plain("flexDirection"),
      plain("alignElements"),
      plain("gap"),
      plain("wrap"),
      ...BACKGROUND_FIELDS,
      ...BORDER_FIELDS,
      ...CSS_FIELDS,
      ...LAYOUT_FIELDS,
      oldPaddingSwitches("padding"),
    ]);
  }
}
