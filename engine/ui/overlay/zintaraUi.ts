/*
 * Assembles the interface of one viewer and gives the rest of the engine a single object to drive
 * it through. The constructor creates the components and installs the styles, render attaches the
 * elements to the page, and dispose takes both away again. Layers that go with the canvas live in
 * the docked wrapper, while the loading cover is put in front of the overlay's other children. The
 * AR methods share the stored button settings, the support flag and the project's link, and come
 * together in updateArByLink.
 */
import type { ShareView } from "../../api/records/shareView";
import { Language, toEngineLanguage } from "../../core/messages/languages";
import { Translator } from "../../core/messages/translator";
import { AppContext } from "../../core/settings/appContext";
import { isNullValue } from "../../core/values/plainValues";
import type { ARButtonSettings } from "../../library/settings/buttonSettings";
import { toCssString } from "../customizers/styling/cssValues";
import { registerWebConponents } from "../elements/register";
import { Component } from "../framework/component";
import { CLASS_HIDDEN } from "../framework/constants";
import { Container } from "../framework/container";
import { createElement } from "../framework/markup";
import { synchronizeSpinner } from "../framework/spinner";
import { WindowListeners } from "../framework/windowListeners";
import { installStyles } from "../installStyles";
import { DockedUIsWrapper } from "../panels/dockedUisWrapper";
import { SystemUIsWrapper } from "../panels/systemUisWrapper";
import type { WebCompPopup } from "../panels/webCompPopup";
import arStyles from "./ar/ar.css?inline";
import { AR_TRANSLATIONS } from "./ar/arTranslations";
import { ArUI } from "./ar/arUi";
import { WebxrUI } from "./ar/webxrUi";
import type { DebugServices } from "./debug/createDebugMenu";
import type { DebugMenu } from "./debug/debugMenu";
import { DebugPopup } from "./debugPopup";
import { FallbackModalUI } from "./fallbackModalUi";
import type { PromptOptions } from "./interactionPromptOptions";
import { LoadingScreen } from "./loadingScreen";
import type { LoadingScreenOptions } from "./loadingScreenOptions";
import type { LottieLoader } from "./lottieLoader";
import styles from "./overlay.css?inline";
import { TouchAnimation } from "./touchAnimation";
import { Watermark, type WatermarkValue } from "./watermark";

export interface ZintaraUiOptions {
  /** The page's document, or the shadow root of the viewer's host element. */
  readonly documentRoot: Document | ShadowRoot;
  /** The id of the element that the overlay is rendered into. */
  readonly rootId: string;
  /**
   * Only handed on to the loading screen. Since render doesn't attach it, the caller has to place
   * its element in the document root.
   */
  readonly lottieWrapper: LottieLoader;
  readonly iconsSpriteUrl?: string;
  /** Begins the names of font faces, which the whole page sees. Empty in a page of the viewer's own. */
  readonly fontPrefix?: string;
}

/**
 * The keys are CSS font weights. "600 700" is a range, so one file serves both weights.
 */
const INTER_FILES = { "400": "Inter-Regular.woff", "600 700": "Inter-600.woff" };

/** Font faces only work in the document, not in a shadow root. */
function installInterFont(assetsPath: string, family: string): HTMLStyleElement {
  const rules = Object.entries(INTER_FILES).map(([weight, file]) => {
    const url = toCssString(`${assetsPath}/font/${file}`);
    // The family is inserted as it comes, so the caller must pass it as a finished CSS string.
    // With "swap", text shows in a fallback font until the file has loaded.
    return `@font-face { font-family: ${family}; src: url(${url}); font-weight: ${weight}; font-display: swap; }`;
  });
  return document.head.appendChild(createElement("style", "", rules.join("\n")));
}

/** The root of one viewer's DOM: the canvas and every layer above it. It passes on the watermark's reports. */
export class ZintaraUi extends Component {
  readonly fallbackModalUI = new FallbackModalUI();
  readonly debuggPopup = new DebugPopup();
  readonly arTranslator = new Translator(Language.ENGLISH, Language.ENGLISH, AR_TRANSLATIONS);
  readonly arUI = new ArUI(this.arTranslator);
  readonly webxrUI: WebxrUI;
  /**
   * The settings without a link's values, kept because updateArByLink applies them again under
   * each link.
   */
  private arButtonSettings: ARButtonSettings | undefined;
  private isArUnsupported = false;
  private debugMenu: DebugMenu | undefined;
  /**
   * Kept for a debug menu that is unlocked after the link has arrived.
   */
  private link: ShareView | undefined;
  private readonly popupWrapper = new Container<WebCompPopup>();
  private readonly dockedWrapper = new DockedUIsWrapper<WebCompPopup>();
  /**
   * Hidden while the project loads; removeLoding takes the class away.
   */
  private readonly hotspotsWrapper = new SystemUIsWrapper({ css: CLASS_HIDDEN });
  private readonly watermark = new Watermark();
  private readonly touchAnimation: TouchAnimation;
  private readonly loadingScreen: LoadingScreen;
  private readonly stopListening: () => void;
  private readonly sheets: readonly HTMLStyleElement[];

  constructor(private readonly options: ZintaraUiOptions) {
    super({ HTMLElementId: "zintara_ui_wrapper", css: "zintara" });
    const { documentRoot, lottieWrapper, iconsSpriteUrl, fontPrefix = "" } = options;
    const inter = toCssString(`${fontPrefix}Inter`);
    const { assetsPath } = AppContext.conf;
    // Registers the root for window events until dispose calls the returned function.
    this.stopListening = WindowListeners.instance.addRoot(documentRoot);
    registerWebConponents();
    this.touchAnimation = new TouchAnimation(assetsPath);
    this.loadingScreen = new LoadingScreen(lottieWrapper, assetsPath);
    // A root of its own for XR, which render attaches beside the overlay and not inside it.
    const xrRoot = createElement("div", `zintara inactive ${CLASS_HIDDEN}`);
    this.webxrUI = new WebxrUI(Object.assign(xrRoot, { id: "xrDomOverlayRoot" }), assetsPath);
    // Needs touchAnimation, so it can't move above the line that creates it.
    this.createCanvas();
    // Under a shadow root, the font faces go into a further sheet in the page's head. Both that
    // sheet and the --viewer-inter variable use the same name: the prefix "a-" gives "a-Inter" in
    // each, and a mismatch would leave the text in a fallback font.
    this.sheets = [
      installStyles(documentRoot, {
        spriteUrl: iconsSpriteUrl,
        sheets: [styles, arStyles, `:host { --viewer-inter: ${inter}; }`],
      }),
      ...(documentRoot instanceof ShadowRoot ? [installInterFont(assetsPath, inter)] : []),
    ];
  }

  get canvas(): HTMLCanvasElement | null {
    return this.dockedWrapper.getCanvas();
  }

  getRootId(): string {
    return this.options.rootId;
  }

  /**
   * Null as long as the document root holds no element with that id.
   */
  getRootElement(): HTMLElement | null {
    return this.options.documentRoot.getElementById(this.options.rootId);
  }

  getDockedWrapper(): DockedUIsWrapper<WebCompPopup> {
    return this.dockedWrapper;
  }

  getPopupWrapper(): Container<WebCompPopup> {
    return this.popupWrapper;
  }

  getHotspotsWrapper(): SystemUIsWrapper {
    return this.hotspotsWrapper;
  }

  getLoadingScreen(): LoadingScreen {
    return this.loadingScreen;
  }

  render(): this {
    // Without a root element nothing is attached, and no error tells the caller.
    this.getRootElement()?.append(this.webxrUI.webxrOverlay, this.element());
    return this;
  }

  initLoadingScreen(options: LoadingScreenOptions): void {
    const cover = this.loadingScreen.init(options).element();
    this.element().prepend(cover);
    // Receives null if the cover holds no spinner.
    synchronizeSpinner(cover.querySelector(".spinner"));
  }

  /** Hides the loading cover and shows the hotspots. */
  removeLoding(): void {
    this.loadingScreen.setVisible(false);
    this.hotspotsWrapper.removeClass(CLASS_HIDDEN);
  }

  initInteractionPrompt(options: PromptOptions): void {
    this.touchAnimation.init(options);
  }

  removeInteractionPrompt(): void {
    this.touchAnimation.destroy();
  }

  updateWatermark(value?: WatermarkValue | null): void {
    // A missing value changes nothing, so a watermark that is already shown stays.
    if (!value) return;
    // The watermark joins the canvas wrapper only with its first value. Appending an element that
    // is already there moves it to the end and adds no second one.
    this.dockedWrapper.appendChildrenToCanvasWrapper([
      this.watermark.setVisible(true).setValue(value).element(),
    ]);
  }

  /** Takes effect with the next `updateArByLink`. */
  setArUnsupported(isUnsupported: boolean): void {
    this.isArUnsupported = isUnsupported;
  }

  /** Shows the AR overlay if the project is shared with it. */
  initAR(link: ShareView): void {
    // Both flags are needed. A project that is enabled but not visible ends in the other branch,
    // with a message of its own.
    const { enabled, enabled_visible: isVisible } = link.ar;
    if (enabled && isVisible) {
      this.updateArByLink(link);
      this.dockedWrapper.appendChildrenToCanvasWrapper([this.arUI.element()]);
      console.log("AR is enabled!");
    } else {
      console.log(enabled ? "AR is hidden for this project" : "AR is disabled for this project!");
      this.arUI.setVisible(false);
    }
  }

  /** The link's values go before the settings. */
  setArButtonSettings(settings: ARButtonSettings | undefined, link?: ShareView): void {
    const shared = link?.ar.button;
    // Only null and undefined fall through to the settings. A padding of 0 in the link therefore
    // wins over 12 in the settings, and without a link the result is 12.
    const image = shared?.image ?? settings?.image;
    // Stores the settings as given and not the merged values, or one link's overrides would carry
    // over to the next link.
    this.arButtonSettings = settings;
    // Not awaited: the caller goes on at once, and an image that can't be read only leads to a
    // warning. The visibility comes from the settings alone.
    this.arUI
      .getArButton()
      .updateArButton({
        visibility: settings?.visible,
        customImage: isNullValue(image) ? null : image,
        alignment: shared?.alignment ?? settings?.alignment,
        padding: shared?.padding ?? settings?.padding,
        width: shared?.width ?? settings?.width,
      })
      .catch((error) => console.warn("The AR button's image could not be read", error));
  }

  /** Points the QR code and the AR link at the project, or at one of its configurations. */
  updateArByLink(link: ShareView, publishedId?: string, configurationIdentifier?: string): void {
    const { scaling: allowScaling, sceneScale } = link.ar;
    this.updateLink(link);
    // Hands the stored settings back in, so that they are merged anew with the values of this
    // link.
    this.setArButtonSettings(this.arButtonSettings, link);
    this.arUI.update(
      { modelId: link.uuid, allowScaling, sceneScale, publishedId, configurationIdentifier },
      this.isArUnsupported,
    );
  }

  updateLink(link: ShareView): void {
    this.link = link;
    this.arTranslator.setLanguage(toEngineLanguage(link.ar.language ?? ""));
    this.debugMenu?.updateLink(link);
  }

  hasDebugMenu(): boolean {
    return this.debugMenu !== undefined;
  }

  /** The menu's code loads only now: visitors never see it. */
  async unlockDebugMenu(services: DebugServices): Promise<void> {
    const { createDebugMenu } = await import("./debug/createDebugMenu");
    // Checked after the import, because a second call may have created the menu, or the overlay
    // may have been disposed, while the code was loading.
    if (this.debugMenu || this.isDisposed()) return;
    this.debugMenu = createDebugMenu(this, services);
    // A link that came before the menu would otherwise not reach it until the next updateLink.
    if (this.link) this.debugMenu.updateLink(this.link);
    console.info("Orbiden account detected, DebugMenu is unlocked (F2)");
    // The overlay's content may have been built while there was no menu, so it is appended here.
    this.element().append(this.debugMenu.element());
  }

  override content(): HTMLElement {
    return createElement(
      "div",
      "",
      this.dockedWrapper,
      this.debugMenu,
      this.fallbackModalUI,
      this.debuggPopup,
    );
  }

  override setConnections(): void {
    // Listeners of the overlay thus receive a click on the watermark as a "brandingTriggered"
    // state with its URL.
    this.connections.connect(this.watermark.sigState, (state) => this.emit(state));
  }

  /** Also removes the overlay and its style sheets from the page. */
  override dispose(withListeners = true): void {
    this.getElement()?.remove();
    this.webxrUI.webxrOverlay?.remove(); // disposal clears the field
    // A font sheet sits in the page's head, so it wouldn't go away with the viewer's host element.
    for (const sheet of this.sheets) sheet.remove();
    super.dispose(withListeners);
    this.stopListening();
  }

  /** Puts the layers that go with the canvas into its wrapper. */
  private createCanvas(): void {
    const layers = [this.popupWrapper, this.touchAnimation, this.hotspotsWrapper];
    // This happens in the constructor, so the canvas comes after these layers in the DOM when
    // setCanvas appends it. Showing them above it is up to the styles.
    this.dockedWrapper.appendChildrenToCanvasWrapper(layers.map((layer) => layer.element()));
  }
}
