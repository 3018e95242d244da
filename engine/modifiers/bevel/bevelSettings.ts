import { withFields } from "../../core/settings/fields";
import { Settings } from "../../core/settings/settings";

/** The options of one run of the bevel algorithm. */
export class BevelSettings extends withFields(Settings, {
  /** A whole number: each strip is 2^segments faces wide. */
  segments: 0,
  /** Square profiles and flat corners, which keep the silhouette. */
  sharp: false,
  /** Insets adjacent faces as one region. */
  groupFaces: true,
  /** Stops the new vertices before their paths cross. */
  moveLimitsOn: true,
}) {
  reset(): void {
    this.copy(this.getDefault());
  }
}
