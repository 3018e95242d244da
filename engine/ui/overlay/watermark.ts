/*
 * Builds a clickable badge from a preview image and two labels, which stay hidden until setValue
 * gives them content. A click opens nothing here: it emits a state with the current URL, which
 * ZintaraUi passes on to its own listeners.
 */
import { Component } from "../framework/component";
import { Container } from "../framework/container";
import { Label } from "../framework/label";
import { createElement } from "../framework/markup";
import { ImageComp } from "../panels/imageComp";

/** The parts that are left out stay as they are. */
export interface WatermarkValue {
  readonly url?: string;
  readonly previewImage?: string | null;
  readonly title?: string | null;
  readonly subtitle?: string | null;
}

/** The project's branding in a corner of the canvas. A click reports "brandingTriggered" with its URL. */
export class Watermark extends Component {
  private readonly preview = new ImageComp({ css: "large", visible: false });
  private readonly title = new Label({ css: "title", visible: false });
  private readonly subtitle = new Label({ visible: false });
  private readonly labels = new Container({ css: "watermark_labels", options: [this.title, this.subtitle] });
  private url: string | undefined;

  constructor() {
    super({ css: "watermark", visible: false });
    // The URL is read at the moment of the click, so a later setValue needs no new connection.
    this.sigClick.connect(() => this.emit({ action: "brandingTriggered", data: this.url }));
  }

  setValue({ url, previewImage, title, subtitle }: WatermarkValue): this {
    this.url = url;
    // Null and an empty string count as left out here and in the next two lines, so a part that is
    // already shown keeps its content.
    if (previewImage) this.preview.setVisible(true).setImage(previewImage, "");
    if (title) this.title.setValue(title).setVisible(true);
    if (subtitle) this.subtitle.setValue(subtitle).setVisible(true);
    return this;
  }

  override content(): HTMLElement {
    return Object.assign(createElement("button", "", this.preview, this.labels), { type: "button" });
  }
}
