/*
 * Keeps an inner img in step with the element's attributes. Attribute and slot changes both end in
 * `updateImg`, which writes the stored data onto the img; a finished load reports an update and
 * rebuilds the border styles. Slot listeners are attached on connection and dropped on
 * disconnection.
 */
import { WebCompChangeType } from "./events";
import { QeltTargetedWebComponent } from "./qeltWebComponent";
import { getObservedAttributes, WebCompData, WebCompType } from "./vocabulary";

/** Shows the image at `src`, or the canvas or video that the host puts into its slot. */
export class QeltImage extends QeltTargetedWebComponent {
  static override get observedAttributes(): string[] {
    return getObservedAttributes(["src", "img", "href"]);
  }

  private readonly image = this.getPart<HTMLImageElement>("img");

  constructor() {
    super(WebCompType.IMAGE, ".qelt-image");
    this.image.onload = () =>
      setTimeout(() => {
        this.report(WebCompChangeType.UPDATE);
        this.updateStyles();
      });
    this.initialData = { ...this.data, src: "", alt: "" };
    this.updateImg();
  }

  update(): void {
    this.updateImg();
  }

  updateImg(): void {
    const { src, alt = "", uuid, href } = this.data;
    // The attribute is compared because the `src` property reads back as an absolute URL. Writing
    // an equal value would load the image again and repeat the report.
    if (this.image.getAttribute("src") !== (src || "#")) this.image.src = src || "#";
    this.image.alt = alt;
    if (uuid) this.image.setAttribute("uuid", uuid);
    this.image.classList.toggle("-pointer", !!href);
  }

  override onSlotChange(): void {
    this.updateImg();
  }

  override connectedCallback(): void {
    this.listenToSlotChanges();
    super.connectedCallback();
  }

  /** An image can have no pseudo-element, so the frame is a node of its own. */
  override getCustomStyles(): string {
    const stroke = this.getStroke();
    if (!stroke) return "";
    // A thickness of 3 gives an inset of 6px: the content box is 100% - 6px, and two 3px borders
    // bring it back to 100%.
    const frame = this.getFrame(stroke, this.getPart(".stroke-wrapper"), `calc(100% - ${stroke.inset})`);
    return `
      .stroke-wrapper { ${frame} box-sizing: content-box; }
      .qelt-image:hover .stroke-wrapper { border-color: ${stroke.hoverColor}; }
      [${WebCompData.BORDER_RADIUS}] { border-radius: ${stroke.radius}; }`;
  }
}
