/*
 * Gives a divider its look purely through the initial values of a layout with a background; the
 * widget adds only a type and default arguments.
 */
import { storeFields } from "../../../core/settings/fields";
import { CssBgLayout } from "../compositions";
import { UserInterface } from "../userInterface";
import { DIMENSION_TYPE, LIGHT_GREY, userInterfaceObjects } from "../vocabulary";

export class DividerDataSettings extends CssBgLayout {
  constructor() {
    super();
    // The paddings take 8 + 8 of the 17 pixels in height, which leaves 1 pixel, the same as
    // `minHeight`.
    storeFields<DividerDataSettings>(this, {
      heightType: DIMENSION_TYPE.FIXED,
      height: 17,
      paddings: { top: 8, right: 0, bottom: 8, left: 0 },
      borderRadius: 0,
      minHeight: 1,
      background: LIGHT_GREY,
    });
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
