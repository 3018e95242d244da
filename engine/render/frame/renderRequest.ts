import type { OutlineSettings } from "./outlineSettings";
import type { RenderInfoView } from "./renderInfo";

/** One render call. What is missing is off; without any output, the frame only advances the temporal history. */
export interface RenderRequest extends RenderInfoView {
  /** Draws with the second set of targets, which leaves the history of the visible view alone. */
  readonly thumbnail?: boolean;
  /** Jitters the frame and shows the mean of all frames since the last one that wasn't accumulated. */
  readonly accumulate?: boolean;
  /** Leaves nothing to later frames: every transparent layer is peeled, and splats are sorted at once. */
  readonly complete?: boolean;
  /** To the canvas, or to the XR view. */
  readonly toScreen?: boolean;
  /** For `readImageData`. */
  readonly toReadback?: boolean;
  /** Of the output, where the background is transparent. */
  readonly premultipliedAlpha?: boolean;
  readonly outlines?: readonly OutlineSettings[];
}
