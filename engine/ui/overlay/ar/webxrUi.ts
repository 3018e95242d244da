/*
 * Provides the button that enters and leaves an XR session, and the messages laid over the running
 * session. A click is reported as "open" or "close" and passed up to the owner; nothing here
 * starts or ends a session itself. The owner answers with setInXR, which swaps the button's image
 * and label and shows or hides the overlay. Settings and session state may change in either order,
 * because the button remembers both.
 */
import { parseHTML } from "../../../core/page/dom";
import { html } from "../../../core/page/html";
import type { XRButtonSettings } from "../../../library/settings/buttonSettings";
import { Component } from "../../framework/component";
import { CLASS_HIDDEN } from "../../framework/constants";
import { createElement } from "../../framework/markup";
import { ArButton } from "./arButton";

const MESSAGE_HEIGHT = 35;

/** A message of a session, as a drawing that can also be shown inside the scene. */
export class WebXRElement extends Component {
  /**
   * The width is given per message, since the drawing does not measure its text: a longer text
   * needs a larger number.
   */
  constructor(
    private readonly text: string,
    private readonly width = 150,
  ) {
    super({ css: "webxr_element" });
  }

  getSVGElement(): string {
    const { text, width } = this;
    // Width and height are repeated in the viewBox, so one drawing unit is one pixel. A width of
    // 170 gives the viewBox "0 0 170 35".
    return html`<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${MESSAGE_HEIGHT}" viewBox="0 0 ${width} ${MESSAGE_HEIGHT}"><rect width="100%" height="100%" rx="8" fill="#313131" fill-opacity="0.8"/><text x="50%" y="50%" fill="#fff" font-size="12" font-family="Inter, sans-serif" text-anchor="middle" dominant-baseline="central">${text}</text></svg>`;
  }

  override content(): HTMLElement {
    return createElement("div", "", parseHTML(this.getSVGElement()) as SVGElement);
  }
}

/** Reports "open" outside a session and "close" inside one. */
class WebXRButton extends ArButton {
  /**
   * Null until the first updateButton; setInXR then falls back to the engine's own images.
   */
  private settings: XRButtonSettings | null = null;
  private isInXR = false;

  constructor(private readonly assetsPath: string) {
    super();
  }

  override fakeButtonClick(): void {
    this.emit({ action: this.isInXR ? "close" : "open" });
  }

  updateButton(settings: XRButtonSettings): Promise<void> {
    const { visible: visibility, alignment, padding, width } = settings;
    // Must be stored before setInXR runs, which reads the images from it. Passing the current
    // state back in keeps the exit image when settings change during a session.
    this.settings = settings;
    this.place({ visibility, alignment, padding, width });
    return this.setInXR(this.isInXR);
  }

  setInXR(isInXR: boolean): Promise<void> {
    // Without an image in the settings, the path is built from the file name: with the assets path
    // "/assets", a session shows "/assets/images/svg/ExitXR.svg".
    const [image, file, label] = isInXR
      ? [this.settings?.exitImage, "ExitXR", "Exit XR"]
      : [this.settings?.image, "EnterXR", "Enter XR"];
    // Set before the image is loaded, so a click in the meantime already reports the right action.
    this.isInXR = isInXR;
    this.button.setAttribute("aria-label", label);
    return this.updateImage(image ?? `${this.assetsPath}/images/svg/${file}.svg`);
  }

  /**
   * setInXR hands over complete URLs, so there is nothing left to resolve.
   */
  protected override resolveImageUrl(image: string): string {
    return image;
  }
}

/** The XR button, whose reports it passes on, and the messages in the DOM overlay of sessions. */
export class WebxrUI extends Component {
  readonly xrUIMessage = new WebXRElement("Slowly move your device", 170).addClass("animated");
  readonly xrUIMessageTapToPlace = new WebXRElement("Tap to place the scene").setVisible(false);
  private readonly xrButton: WebXRButton;

  constructor(
    readonly webxrOverlay: HTMLElement,
    assetsPath: string,
  ) {
    super({ css: "xr_wrapper", visible: false });
    this.xrButton = new WebXRButton(assetsPath).connect((state) => this.emit(state));
    // The messages go into the overlay element and not into this component's content, which holds
    // just the button.
    webxrOverlay.append(this.xrUIMessage.element(), this.xrUIMessageTapToPlace.element());
  }

  setButtonBySettings(settings: XRButtonSettings): Promise<void> {
    return this.xrButton.updateButton(settings);
  }

  setInXR(isInXR: boolean): void {
    this.xrButton
      .setInXR(isInXR)
      .catch((error) => console.warn("The XR button's image could not be read", error));
    // Both classes are present outside a session and absent inside one. They change at once,
    // without waiting for the button's image, whose failure is only logged.
    for (const name of [CLASS_HIDDEN, "inactive"]) this.webxrOverlay.classList.toggle(name, !isInXR);
  }

  override content(): HTMLElement {
    return createElement("div", "", this.xrButton);
  }
}
