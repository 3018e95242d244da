import { storeFields } from "../../../core/settings/fields";
import { CssBgLayout } from "../compositions";
import { acceptAll, withGroup } from "../fieldGroups";
import { LIGHT_GREY, userInterfaceObjects } from "../vocabulary";
import { BoundWidget } from "./boundWidget";

const SLIDER = {
  /** The variable's values at the ends of the track, and the step between two knob positions. */
  min: 0,
  max: 100,
  step: 1,
  /** In pixels, as all lengths. */
  knotSize: 11,
  trackHeight: 3,
  trackColor: LIGHT_GREY,
  trackEnabled: true,
  trackOpacity: 1,
};

export class SliderDataSettings extends withGroup(CssBgLayout, "own", SLIDER, acceptAll) {
  constructor() {
    super();
    storeFields<SliderDataSettings>(this, { background: "#949494", borderRadius: 0, minHeight: 1 });
  }

  override get saveBackgroundFocus(): boolean {
    return true;
  }
}

/** A slider that sets a number. */
export class SliderData extends BoundWidget<SliderDataSettings> {
  readonly type = userInterfaceObjects.SLIDER;

  constructor(settings = new SliderDataSettings(), name = "Slider", databaseId?: string | null) {
    super(settings, name, databaseId);
  }
}
