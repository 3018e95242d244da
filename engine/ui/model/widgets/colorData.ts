import { CssLayout } from "../compositions";
import { userInterfaceObjects } from "../vocabulary";
import { acceptAll, withFields } from "../withFields";
import { BoundWidget } from "./boundWidget";

const COLOR = {
  /** The pixels between the parts of the colour picker. */
  spacing: 8,
};

export class ColorDataSettings extends withFields(CssLayout, "own", COLOR, acceptAll) {
  constructor() {
    super();
    this.LAYOUT.minHeight = 88;
    this.LAYOUT.height = 88;
  }
}

/** A panel that picks a colour. */
export class ColorData extends BoundWidget<ColorDataSettings> {
  readonly type = userInterfaceObjects.COLOR_PANEL;

  constructor(settings = new ColorDataSettings(), name = "Color", databaseId?: string | null) {
    super(settings, name, databaseId);
  }
}
