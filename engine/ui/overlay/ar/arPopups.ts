/*
 * Builds the dialogs around the AR button: a QR code, a failure notice and a notice for devices
 * without AR. A shared base lays out heading, body, text and close button, and turns a click on
 * that button into an event, leaving it to the owner to hide the popup. Texts are empty of meaning
 * until updateTexts has run, so it has to be called before a popup is shown and again when the
 * language changes.
 */
import { ARPlatform } from "../../../core/enums";
import { reportError } from "../../../core/errorReporter";
import { Language } from "../../../core/messages/languages";
import type { Translator } from "../../../core/messages/translator";
import { getARPlatform } from "../../../core/page/device";
import type { Component } from "../../framework/component";
import { Label } from "../../framework/label";
import { Button } from "../../kit/button";
import { createQrDataUrl, ImagePreview, PREVIEW_CORNER_STYLE } from "../../kit/imagePreview";
import { Dropdown } from "../../kit/menus/dropdown";

/** In CSS pixels. */
const QR_SIZE = 184;
/**
 * Platforms without an entry get the general sentence in ARUnsupportedPopup.
 */
const REQUIREMENTS: Readonly<Partial<Record<ARPlatform, string>>> = {
  [ARPlatform.IOS_AR_NOT_SUPPORTED]: "iOS 12+ or iPadOS 12+, and ARKit enabled device is required",
  [ARPlatform.ANDROID]: "Android devices needs to support ARCore",
};

/** A centred popup that only its button closes. It reports "close". */
class ArPopup extends Dropdown {
  protected readonly heading = new Label({ isTitle: true });
  protected readonly text = new Label({ css: "center_text" });
  private readonly closeButton = new Button({ label: "Close", css: "btn-secondary" });

  constructor(
    protected readonly translator: Translator,
    ...body: Component[]
  ) {
    super({ css: "popup_wrapper", visible: false, allowClosing: false, changeable: false });
    this.optionList.addClass(["popup", "center_popup", "ar_popup"]).setAttribute("role", "dialog");
    // The body sits between heading and text, so the QR code appears above its instructions.
    this.setOptions([this.heading, ...body, this.text, this.closeButton]);
    this.closeButton.sigClick.connect(() => this.emit({ action: "close" }));
  }

  /** Follows the translator's language. */
  updateTexts(): void {
    this.closeButton.setLabel(this.translator.get("qrCloseButtonLabel"));
  }

  /**
   * The popup itself starts hidden, so its own visibility has to change along with that of its
   * content.
   */
  override showContent(open: boolean): void {
    super.showContent(open);
    this.setVisible(open);
  }

  protected translate(headingKey: string, textKey: string): void {
    const { translator, optionList } = this;
    // Both classes are set or removed on each call, so a change from Hebrew to Japanese leaves no
    // font behind.
    optionList.toggleClass("text_openSans", translator.getLangauge() === Language.HEBREW);
    optionList.toggleClass("text_notoSansJP", translator.getLangauge() === Language.JAPANESE);
    this.heading.setValue(translator.get(headingKey));
    this.text.setValue(translator.get(textKey));
  }
}

export class QRPopup extends ArPopup {
  private url = "";
  /** A code that is drawn late must not end a newer wait. */
  private revision = 0;

  constructor(
    translator: Translator,
    private readonly image = new ImagePreview({
      css: "qr_image",
      alt: "QR code",
      fullWidth: true,
      rounding: PREVIEW_CORNER_STYLE.RECT,
    }),
  ) {
    super(translator, image);
    this.optionList.addClass("qr_popup");
    this.heading.addClass("qr_title");
  }

  override updateTexts(): void {
    super.updateTexts();
    this.translate("qrTitle", "qrSubtitle");
  }

  getQrUrl(): string {
    return this.url;
  }

  setQrCode(url: string): void {
    // Stored before the code is drawn, so the link can be opened even if drawing is slow or fails.
    this.url = url;
    this.showSpinner();
    // Must be read after showSpinner, which raises the count. If two calls raise it to 1 and then
    // 2, the first code finds 2 instead of its own 1 and is dropped.
    const { revision } = this;
    // Drawn in device pixels to stay sharp: a ratio of 2 gives a width of 368.
    createQrDataUrl(url, { margin: 0, width: QR_SIZE * devicePixelRatio }).then((code) => {
      if (revision === this.revision && !this.isDisposed()) this.image.setImage(code);
    }, reportError);
  }

  showSpinner(): void {
    this.revision++;
    this.image.setImage("").setImageLoaded(false);
  }
}

export class ARFailurePopup extends ArPopup {
  override updateTexts(): void {
    super.updateTexts();
    this.translate("failureTitle", "failureSubtitle");
  }
}

export class ARUnsupportedPopup extends ArPopup {
  override updateTexts(): void {
    super.updateTexts();
    this.heading.setValue("Your device doesn't\nsupport AR");
    // Chosen by platform and written here directly, not looked up through the translator.
    this.text.setValue(REQUIREMENTS[getARPlatform()] ?? "This device does not support ARCore or ARKit");
  }
}
