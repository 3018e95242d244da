/*
 * Walks the element tree of a customizer and gives each visible element to the function that
 * builds its kind of widget. All builds share the fonts and the image store, while the popup of
 * the last build and the list of long texts travel along in a context. Containers call back into
 * the same build, so nested widgets are found in the same popup and add to the same list.
 * Switchers take a path of their own: their choices are read from the scene first, and they may be
 * hidden. Open lists also need the canvas area, whose offset is cached until the canvas is
 * resized.
 */
import type { MaterialInterface } from "../../../materials/materialInterface";
import { WebCompType } from "../../elements/vocabulary";
import type { UserInterface } from "../../model/userInterface";
import { ButtonData } from "../../model/widgets/buttonData";
import { ColorData } from "../../model/widgets/colorData";
import { ContainerData } from "../../model/widgets/containerData";
import { DividerData } from "../../model/widgets/dividerData";
import { EmbedData } from "../../model/widgets/embedData";
import { ImageData } from "../../model/widgets/imageData";
import { InputFieldData } from "../../model/widgets/inputFieldData";
import { MaterialSwitcherData } from "../../model/widgets/materialSwitcherData";
import { ObjectSwitcherData } from "../../model/widgets/objectSwitcherData";
import { SliderData } from "../../model/widgets/sliderData";
import { TextData } from "../../model/widgets/textData";
import { WebComp } from "../../panels/webComp";
import { CUSTOMIZER_MODE } from "../customizerMode";
import type { PanelFonts } from "../styling/fontFaces";
import { buildColorPickerWidget, buildInputWidget, buildSliderWidget } from "./boundWidgets";
import {
  buildButtonWidget,
  buildContainerWidget,
  buildDividerWidget,
  buildEmbedWidget,
  buildImageWidget,
  buildTextWidget,
} from "./contentWidgets";
import type { BuildContext } from "./customizerItems";
import { getMaterialChoices, getVariantChoices, type SwitcherChoices } from "./switcherChoices";
import { buildSelectWidget, buildSwatchWidget, type SwitcherElement, styleSwitcher } from "./switcherWidgets";
import { WidgetImages } from "./widgetImages";
import type { WidgetText } from "./widgetTexts";

/** Turns the elements of a customizer into widgets, and updates those that exist already. */
export class CustomizerBuilder {
  /**
   * Shared by all builds and owned by this class, which releases it in `dispose`.
   */
  private readonly images: WidgetImages;
  /**
   * Undefined means that it has to be measured again.
   */
  private canvasOffset: number | undefined;

  constructor(
    createMaterialCanvas: (material: MaterialInterface) => Promise<HTMLCanvasElement>,
    /** The area that open lists stay in. */
    private readonly canvasComponent: HTMLElement,
    private readonly getOperationMode: () => CUSTOMIZER_MODE,
    private readonly fonts: PanelFonts,
  ) {
    this.images = new WidgetImages(createMaterialCanvas, getOperationMode);
  }

  /**
   * The widgets of the visible children. Those that have nothing to show are undefined. Long texts are left to
   * `fitTexts`.
   */
  build(
    container: UserInterface,
    popup: WebComp | undefined,
    longTexts: WidgetText[],
  ): (WebComp | undefined)[] {
    // The caller's array is passed on as it is, not copied, so the caller finds the texts of
    // nested containers in it too.
    const context = { popup, fonts: this.fonts, images: this.images, longTexts };
    return container.children
      .filter((child) => child.isVisible())
      .map((child) => this.buildWidget(child, context));
  }

  /**
   * Goes through the same steps as `createOrUpdateMS`; the two differ in where the choices come
   * from.
   */
  createOrUpdateOS(element: ObjectSwitcherData, context: BuildContext): WebComp | undefined {
    return this.getSwitcherComp(element, getVariantChoices(element), context);
  }

  createOrUpdateMS(element: MaterialSwitcherData, context: BuildContext): WebComp | undefined {
    return this.getSwitcherComp(element, getMaterialChoices(element), context);
  }

  /** The distance from the top of the viewport. */
  getCanvasOffset(): number {
    // Measured on the first call after a resize. An offset of 0 counts as measured, because `??=`
    // replaces nothing but null and undefined.
    this.canvasOffset ??= this.canvasComponent.getBoundingClientRect().top;
    return this.canvasOffset;
  }

  /** Passes the new area on to the selects of the popups. */
  onCanvasResize(popups: readonly WebComp[]): void {
    // Has to come before the loop, since `setListArea` reads the offset through the cache and
    // would otherwise write the old one again.
    this.canvasOffset = undefined;
    for (const slot of popups.flatMap((popup) => popup.getSlots())) {
      if (slot instanceof WebComp) this.setListArea(slot);
    }
  }

  dispose(): void {
    this.images.dispose();
  }

  /**
   * Picks the builder by the class of the element. An element of any other class gives undefined,
   * just like one with nothing to show.
   */
  private buildWidget(element: UserInterface, context: BuildContext): WebComp | undefined {
    if (element instanceof MaterialSwitcherData) return this.createOrUpdateMS(element, context);
    if (element instanceof ObjectSwitcherData) return this.createOrUpdateOS(element, context);
    if (element instanceof TextData) return buildTextWidget(element, context);
    if (element instanceof DividerData) return buildDividerWidget(element, context);
    if (element instanceof ButtonData) return buildButtonWidget(element, context);
    if (element instanceof InputFieldData) return buildInputWidget(element, context);
    if (element instanceof SliderData) return buildSliderWidget(element, context);
    if (element instanceof ImageData) return buildImageWidget(element, context);
    if (element instanceof ContainerData)
      return buildContainerWidget(element, context, this.build(element, context.popup, context.longTexts));
    if (element instanceof EmbedData) return buildEmbedWidget(element, context);
    if (element instanceof ColorData) return buildColorPickerWidget(element, context);
    return undefined;
  }

  /**
   * Hides a switcher with `autoHide` in view mode when it isn't relevant, for example a material
   * switcher whose objects offer no materials. In every other mode the widget is built regardless.
   */
  private getSwitcherComp(
    element: SwitcherElement,
    choices: SwitcherChoices,
    context: BuildContext,
  ): WebComp | undefined {
    const { settings } = element;
    if (settings.autoHide && !choices.isRelevant && this.getOperationMode() === CUSTOMIZER_MODE.VIEW)
      return undefined;
    // Swatches and selects are different widget types, so changing this setting makes
    // `updateCustomizerItem` create a new widget instead of reusing the old one.
    const widget = (settings.isSwatch() ? buildSwatchWidget : buildSelectWidget)(element, choices, context);
    this.setListArea(widget);
    styleSwitcher(widget, element, context);
    // Cleared after the widget is built and styled, so that both steps can still see it. A
    // switcher that returned early above keeps its flag for the build that shows it.
    settings.swatchesNeedUpdate = false;
    return widget;
  }

  private setListArea(widget: WebComp): void {
    // Swatches have no list that opens, so they don't need the area.
    if (widget.getType() !== WebCompType.SELECT) return;
    // The top and the height of the canvas in pixels belong together: they describe the area that
    // an open list may use.
    widget.setAttribute("canvasoffset", this.getCanvasOffset());
    widget.setAttribute("canvasheight", this.canvasComponent.clientHeight);
  }
}
