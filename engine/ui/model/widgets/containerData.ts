import { storeFields } from "../../../core/settings/fields";
import { CssBorderBgLayout } from "../compositions";
import { withGroup } from "../fieldGroups";
import { UserInterface } from "../userInterface";
import { FLEX_DIRECTION, PREDEFINED_POSITIONS, userInterfaceObjects } from "../vocabulary";

const CONTAINER = {
  flexDirection: FLEX_DIRECTION.ROW as FLEX_DIRECTION,
  /** The alignment of the children: one of the nine grid positions. */
  alignElements: PREDEFINED_POSITIONS.LEFT_TOP as PREDEFINED_POSITIONS,
  /** The pixels between neighbours. */
  gap: 8,
  wrap: false,
};

export class ContainerDataSettings extends withGroup(CssBorderBgLayout, "own", CONTAINER) {
  constructor() {
    super();
    storeFields<ContainerDataSettings>(this, { backgroundEnabled: false, minHeight: 0 });
  }
}

/** Lays out other widgets in a row or a column. */
export class ContainerData extends UserInterface<ContainerDataSettings> {
  readonly type = userInterfaceObjects.CONTAINER;

  constructor(
    settings = new ContainerDataSettings(),
    name = "Container",
    databaseId?: string | null,
    instanceId?: string | null,
  ) {
    super(databaseId, name, settings, instanceId);
  }

  override canHaveChildren(): boolean {
    return true;
  }
}
