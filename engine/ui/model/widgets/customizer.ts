import { sceneObjectsUiNames } from "../../../core/model/sceneObjects";
import { UserInterface } from "../userInterface";
import { CUSTOMIZER_TYPE, UIChangeType, userInterfaceObjects } from "../vocabulary";
import type { SettingsChange } from "../widgetSettings";
import { CustomizerSettings } from "./customizerSettings";

const { FLOATING_UI, DOCKED_UI } = sceneObjectsUiNames;

/** The panel type derived from a name, as for a new panel. */
function getNamedType(name: string): CUSTOMIZER_TYPE | null {
  if (name.includes(FLOATING_UI)) return CUSTOMIZER_TYPE.FLOATING;
  return name.includes(DOCKED_UI) ? CUSTOMIZER_TYPE.DOCKED : null;
}

/** A panel of widgets over the view or beside it. */
export class Customizer extends UserInterface<CustomizerSettings> {
  readonly type = userInterfaceObjects.CUSTOMIZER;

  constructor(
    settings = new CustomizerSettings(),
    name: string = FLOATING_UI,
    databaseId?: string | null,
    instanceId?: string | null,
  ) {
    super(databaseId, name, settings, instanceId);
  }

  override canHaveChildren(): boolean {
    return true;
  }

  /** Requests a new name when the copied type no longer matches the old one. */
  override onSettingsChange(change: SettingsChange): void {
    if (!("typeChange" in change) || !change.typeChange) return;
    const namedType = getNamedType(this.getName());
    if (namedType !== null && namedType !== change.self.type) this.emit({ type: UIChangeType.NAME_REQUEST });
  }
}
