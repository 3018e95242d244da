/*
 * Builds the colour panel from a layout extended by one field of its own, `spacing`, and a bound
 * widget that falls back on fresh settings and the name "Color".
 */
import { storeFields } from "../../../core/settings/fields";
import { CssLayout } from "../compositions";
import { acceptAll, withGroup } from "../fieldGroups";
import { userInterfaceObjects } from "../vocabulary";
import { BoundWidget } from "./boundWidget";

const COLOR = {
  /** The pixels between the parts of the colour picker. */
  spacing: 8,
};

export class ColorDataSettings extends withGroup(CssLayout, "own", COLOR, acceptAll) {
  constructor() {
    super();
    // Has to follow `super()`, since these heights replace the ones that the layout starts with.
    storeFields<ColorDataSettings>(this, { minHeight: 88, height: 88 });
  }
}

/** A panel that picks a colour. */
export class ColorData extends BoundWidget<ColorDataSettings> {
  readonly type = userInterfaceObjects.COLOR_PANEL;

  constructor(settings = new ColorDataSettings(), name = "Color", databaseId?: string | null) {
    super(settings, name, databaseId);
  }
}
