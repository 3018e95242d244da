import type { LibraryObject } from "../../../core/model/libraryObject";
import { storeFields } from "../../../core/settings/fields";
import type { UndoRedo } from "../../../core/undoRedo";
import { Plugin } from "../../../scene/plugin/plugin";
import { PluginSelection } from "../../../scene/selection/pluginSelection";
import { withGroup } from "../fieldGroups";
import { UserInterface } from "../userInterface";
import { SINGLE_CHOICE_COMPS, userInterfaceObjects } from "../vocabulary";
import { SwitcherSettings } from "./switcherSettings";

const MATERIAL_SWITCHER = {
  /** Whether the materials of objects that are invisible are offered too. */
  includeHidden: false,
};

export class MaterialSwitcherDataSettings extends withGroup(SwitcherSettings, "own", MATERIAL_SWITCHER) {
  constructor() {
    super();
    storeFields<MaterialSwitcherDataSettings>(this, { style: SINGLE_CHOICE_COMPS.SWATCH });
  }
}

function offersMaterials(object: LibraryObject | null): boolean {
  if (object instanceof Plugin) return object.canHaveChildren() || object.canHaveMaterial();
  return object instanceof PluginSelection;
}

/** Chooses the material of an object and what is below it, or of the objects of a named selection. */
export class MaterialSwitcherData extends UserInterface<MaterialSwitcherDataSettings> {
  readonly type = userInterfaceObjects.MATERIAL_SWITCHER_DATA;

  constructor(
    settings = new MaterialSwitcherDataSettings(),
    name = "Materials",
    databaseId?: string | null,
    instanceId?: string | null,
  ) {
    super(databaseId, name, settings, instanceId);
  }

  override canHaveReferenceObject(): boolean {
    return true;
  }

  /** Anything that offers no materials clears the reference. */
  override setReferenceObject(object: LibraryObject | null, undoredo?: UndoRedo | null): boolean {
    return super.setReferenceObject(offersMaterials(object) ? object : null, undoredo);
  }
}
