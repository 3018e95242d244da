import { CssBgLayout } from "../compositions";
import { UserInterface } from "../userInterface";
import { DIMENSION_TYPE, LIGHT_GREY, userInterfaceObjects } from "../vocabulary";

export class DividerDataSettings extends CssBgLayout {
  constructor() {
    super();
    this.LAYOUT.heightType = DIMENSION_TYPE.FIXED;
    this.LAYOUT.height = 17;
    this.LAYOUT.paddings = { top: 8, right: 0, bottom: 8, left: 0 };
    this.LAYOUT.borderRadius = 0;
    this.LAYOUT.minHeight = 1;
    this.BACKGROUND.background = LIGHT_GREY;
  }
}

/** A bar between other widgets. */
export class DividerData extends UserInterface<DividerDataSettings> {
  readonly type = userInterfaceObjects.DIVIDER;

  constructor(
    settings = new DividerDataSettings(),
    name = "Divider",
    databaseId?: string | null,
    instanceId?: string | null,
  ) {
    super(databaseId, name, settings, instanceId);
  }
}
