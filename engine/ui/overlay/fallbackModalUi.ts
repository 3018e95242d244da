/*
 * Puts a popup between a request and the browser action it needs, so that the action runs inside a
 * click. A request sets the text, the button's name and the action, and the popup runs the action
 * when its button is clicked. For an upload, the picked file goes through the request's own
 * function and the result is emitted.
 */
import { openLink } from "../../core/page/openLink";
import { Signal } from "../../core/signal";
import type { PopupRequest, UploadResult } from "../../interactions/runtime/requests";
import { pickImageFile } from "../../interactions/runtime/uploadAction";
import { Component } from "../framework/component";
import { createElement } from "../framework/markup";
import { InfoPopup } from "./infoPopup";

/** Asks for the click without which some browsers neither open a link nor a file picker. */
export class FallbackModalUI extends Component {
  /**
   * Emits undefined when the processing yields no result. A cancelled choice emits nothing at all.
   */
  readonly sigProcessUploadedImage = new Signal<UploadResult | undefined>();
  private readonly popup = new InfoPopup();

  showPopup(request: PopupRequest): void {
    if (request.type === "OPEN_LINK")
      this.setPopUp("You are about to open a link", "Open", () => this.openLinkAction(request.url));
    else
      this.setPopUp("You are about to upload an image", "Upload", () =>
        this.loadImage(request.processFileCb),
      );
    this.popup.showContent(true);
  }

  /**
   * Sets all three together, because one popup serves all requests and would otherwise keep parts
   * of the previous one.
   */
  setPopUp(message: string, actionName: string, action: () => void): void {
    this.popup.setMessage(message);
    this.popup.setActionName(actionName);
    this.popup.setAction(action);
  }

  openLinkAction(url: URL | string): void {
    openLink(String(url));
  }

  async loadImage(processFile: (file: File) => Promise<UploadResult | undefined>): Promise<void> {
    // Reached in the same turn as the click. An await before it could cost the permission to open
    // the picker.
    const file = await pickImageFile();
    if (file) this.sigProcessUploadedImage.emit(await processFile(file));
  }

  override content(): HTMLElement {
    return createElement("div", "", this.popup);
  }
}
