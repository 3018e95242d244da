/*
 * Joins the AR button and its three popups into one component that shows one of them at a time.
 * Clicks, close events and calls from outside all lead to showContent, which is the one place that
 * switches the view. An update supplies the translated texts, the hand-off link and whether the
 * device lacks AR; the link lives in the QR popup, from where openAR takes it on phones too.
 */
import type { Translator } from "../../../core/messages/translator";
import { BrowserInfo } from "../../../core/page/browserInfo";
import { Component } from "../../framework/component";
import { createElement } from "../../framework/markup";
import { ArButton, getArOrigin } from "./arButton";
import { ARFailurePopup, ARUnsupportedPopup, QRPopup } from "./arPopups";

export const ArUiContent = {
  BUTTON: "BUTTON",
  QR_POPUP: "QR",
  UNSUPPORTED_POPUP: "UNSUPPORTED",
  FAILURE_POPUP: "FAILURE",
} as const;
/**
 * The union of the values, not of the keys: the QR popup is "QR".
 */
export type ArUiContent = (typeof ArUiContent)[keyof typeof ArUiContent];

/** What the link that opens AR on a phone names. */
export interface ArHandOff {
  readonly modelId: string;
  /**
   * Sent as 0 when missing.
   */
  readonly allowScaling?: boolean;
  readonly sceneScale?: number;
  /**
   * Left out of the link when missing or empty, like the configuration identifier.
   */
  readonly publishedId?: string;
  readonly configurationIdentifier?: string;
}

export const isPhoneOrTablet = (): boolean => BrowserInfo.isMobile() || BrowserInfo.isIOS();

/** The AR button with its popups: a QR code on a desktop, a notice on a device without AR or after a failure. */
export class ArUI extends Component {
  private readonly origin = getArOrigin();
  private readonly arButton = new ArButton();
  private readonly qrPopup: QRPopup;
  private readonly unsupportedPopup: ARUnsupportedPopup;
  private readonly failurePopup: ARFailurePopup;
  private isArUnsupported = false;
  private view: ArUiContent = ArUiContent.BUTTON;

  constructor(private readonly translator: Translator) {
    super({ css: "ar_wrapper" });
    this.qrPopup = new QRPopup(translator);
    this.unsupportedPopup = new ARUnsupportedPopup(translator);
    this.failurePopup = new ARFailurePopup(translator);
    // On a phone with AR a click changes the view only after a failure. The button is hidden then,
    // but fakeButtonClick can still report a click, and that closes the notice.
    this.arButton.connectTo(() => {
      if (this.isArUnsupported) this.showContent(ArUiContent.UNSUPPORTED_POPUP);
      else if (!isPhoneOrTablet()) this.showContent(ArUiContent.QR_POPUP);
      else if (this.view === ArUiContent.FAILURE_POPUP) this.showContent(ArUiContent.BUTTON);
    }, "open");
    for (const popup of [this.qrPopup, this.unsupportedPopup, this.failurePopup])
      popup.connectTo(() => this.showContent(ArUiContent.BUTTON), "close");
  }

  getArButton(): ArButton {
    return this.arButton;
  }

  getQrPopup(): QRPopup {
    return this.qrPopup;
  }

  /** Also translates the labels. */
  update(handOff: ArHandOff, isArUnsupported: boolean): void {
    this.qrPopup.updateTexts();
    this.unsupportedPopup.updateTexts();
    this.setQrUrl(handOff);
    this.isArUnsupported = isArUnsupported;
    // Support that returns closes only its own notice; an open QR code or failure notice stays.
    if (isArUnsupported) this.showContent(ArUiContent.UNSUPPORTED_POPUP);
    else if (this.view === ArUiContent.UNSUPPORTED_POPUP) this.showContent(ArUiContent.BUTTON);
  }

  showContent(view: ArUiContent): void {
    // Repeated updates with the same outcome end here.
    if (view === this.view) return;
    this.view = view;
    this.arButton.setVisible(view === ArUiContent.BUTTON);
    this.qrPopup.showContent(view === ArUiContent.QR_POPUP);
    this.unsupportedPopup.showContent(view === ArUiContent.UNSUPPORTED_POPUP);
    this.failurePopup.showContent(view === ArUiContent.FAILURE_POPUP);
    this.toggleClass("frozen", view !== ArUiContent.BUTTON);
  }

  showSpinner(): void {
    // The wait shows where the user is looking: on the button of a phone, or in place of the QR
    // code on a desktop.
    (isPhoneOrTablet() ? this.arButton : this.qrPopup).showSpinner();
  }

  /** Ends the wait. Closing the notice brings the button back for another try. */
  showFailure(): void {
    this.arButton.hideSpinner();
    // Needed here because update leaves this popup out.
    this.failurePopup.updateTexts();
    this.showContent(ArUiContent.FAILURE_POPUP);
  }

  /** Opens the hand-off link by default. A device without AR stays with its notice. */
  openAR(url = this.qrPopup.getQrUrl()): void {
    if (this.isArUnsupported) return;
    // Inside a frame the link replaces the parent page, except on iOS, where it opens in the frame
    // itself.
    window.open(url, window.self !== window.top && !BrowserInfo.isIOS() ? "_parent" : "_self");
  }

  override content(): HTMLElement {
    return createElement("div", "", this.arButton, this.unsupportedPopup, this.failurePopup, this.qrPopup);
  }

  private setQrUrl({
    modelId,
    allowScaling,
    sceneScale,
    publishedId,
    configurationIdentifier,
  }: ArHandOff): void {
    // For model "m1" with scale 2 in English, this gives
    // model=m1&allowScaling=0&scale=2&domain=ar&lang=en.
    const query = new URLSearchParams({
      ...(publishedId && { published: publishedId }),
      ...(configurationIdentifier && { identifier: configurationIdentifier }),
      model: modelId,
      allowScaling: allowScaling ? "1" : "0",
      scale: String(sceneScale),
      domain: "ar",
      lang: this.translator.getLangauge().toLowerCase(),
    });
    this.qrPopup.setQrCode(`${this.origin}/viewer-ar/v1/?${query}`);
    this.setVisible(true);
  }
}
