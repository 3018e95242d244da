/*
 * Bundles three groups of drawing options and merges their change signals into one, so a listener
 * needs a single connection. Copying and comparing are delegated group by group. The groups are
 * created once and never replaced, which keeps the constructor's connections valid.
 */
import { Signal } from "../../core/signal";
import { BGOptions } from "../../materials/environment/bgOptions";
import { PostprocessOptions } from "./postprocessOptions";
import { TwoRendererSettings } from "./twoRendererSettings";

export interface RendererSettingsChange {
  readonly s: RendererSettings;
  /** The rendered image changes. */
  readonly appearance: boolean;
  /** A value that projects store has changed. */
  readonly settings: boolean;
  /** Only the link of the environment's thumbnail has changed. */
  readonly thumbnailOnly?: boolean;
}

/** How a scene is drawn. */
export class RendererSettings {
  readonly twoRendererSettings = new TwoRendererSettings();
  readonly postprocessOptions = new PostprocessOptions();
  readonly background = new BGOptions();
  readonly sigChange = new Signal<RendererSettingsChange>();

  constructor() {
    // These two groups' signals are taken without their payload, so any edit there counts as both
    // a visible and a stored change.
    const emitEdit = () => this.sigChange.emit({ s: this, appearance: true, settings: true });
    this.twoRendererSettings.sigChange.connect(emitEdit);
    this.postprocessOptions.sigChange.connect(emitEdit);
    this.background.sigChange.connect(({ appearance, settings, thumbnailOnly }) =>
      this.sigChange.emit({ s: this, appearance, settings, thumbnailOnly }),
    );
  }

  /**
   * Listeners on the source do not carry over, because the constructor gives the clone its own
   * signal.
   */
  clone(): RendererSettings {
    const clone = new RendererSettings();
    clone.copy(this);
    return clone;
  }

  /**
   * Emits nothing itself; the groups' signals report the changes, so one call can emit several
   * times.
   */
  copy(other: RendererSettings): void {
    this.twoRendererSettings.copy(other.twoRendererSettings);
    this.postprocessOptions.copy(other.postprocessOptions);
    this.background.copy(other.background);
  }

  equals(other: RendererSettings): boolean {
    return (
      this.twoRendererSettings.equals(other.twoRendererSettings) &&
      this.postprocessOptions.equals(other.postprocessOptions) &&
      this.background.equals(other.background)
    );
  }
}
