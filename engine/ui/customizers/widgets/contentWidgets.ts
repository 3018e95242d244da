// The widgets that only show what their settings hold.
import { BrowserInfo } from "../../../core/page/browserInfo";
import { WebCompType } from "../../elements/vocabulary";
import type { CssLayout } from "../../model/compositions";
import { defaultUiImage } from "../../model/defaultUiImage";
import { DIMENSION_TYPE } from "../../model/vocabulary";
import type { ButtonData } from "../../model/widgets/buttonData";
import type { ContainerData } from "../../model/widgets/containerData";
import type { DividerData } from "../../model/widgets/dividerData";
import { EMBED_TYPE, type EmbedData } from "../../model/widgets/embedData";
import type { ImageData } from "../../model/widgets/imageData";
import type { TextData } from "../../model/widgets/textData";
import type { SlotList, WebComp } from "../../panels/webComp";
import {
  applyBackgroundStyle,
  applyCustomizerBorder,
  applyCustomizerFont,
  applyCustomizerLayout,
  applyFlexLayout,
  replaceClassList,
} from "../styling/stylePasses";
import { styleUniqueTargets } from "../styling/styleTargets";
import { type BuildContext, getWidget } from "./customizerItems";
import { getImageStyle } from "./widgetImages";
import { showText } from "./widgetTexts";

/** The corner radius of the panels that held images of the older layout. */
const LEGACY_PANEL_RADIUS = 4;

/**
 * An empty text gives no widget at all. The undefined result stays in the list that
 * `CustomizerBuilder.build` returns, so callers have to accept gaps.
 */
export function buildTextWidget(element: TextData, context: BuildContext): WebComp | undefined {
  const { settings } = element;
  if (settings.text === "") return undefined;
  const widget = getWidget(context, element, WebCompType.TEXT);
  showText(context.longTexts, { widget, attribute: "value", text: settings.text });
  applyCustomizerLayout(widget, element);
  applyCustomizerFont(widget, settings, context.fonts);
  replaceClassList(widget, settings);
  return widget;
}

/**
 * Has no attributes of its own: its look comes from the layout and the background settings.
 */
export function buildDividerWidget(element: DividerData, context: BuildContext): WebComp {
  const widget = getWidget(context, element, WebCompType.DIVIDER);
  applyCustomizerLayout(widget, element);
  applyBackgroundStyle(widget, element.settings);
  replaceClassList(widget, element.settings);
  return widget;
}

/**
 * The label goes into the attribute `text`, whereas text and input widgets take theirs in `value`.
 */
export function buildButtonWidget(element: ButtonData, context: BuildContext): WebComp {
  const { settings } = element;
  const widget = getWidget(context, element, WebCompType.BUTTON);
  showText(context.longTexts, { widget, attribute: "text", text: settings.text });
  applyCustomizerLayout(widget, element);
  applyBackgroundStyle(widget, settings);
  applyCustomizerBorder(widget, settings);
  replaceClassList(widget, settings);
  applyCustomizerFont(widget, settings, context.fonts);
  return widget;
}

/**
 * Passes the source that the type selects and writes the other one as empty. A reused widget would
 * otherwise keep its old link after the type changes to code, because attributes that aren't
 * passed are left as they are.
 */
export function buildEmbedWidget(element: EmbedData, context: BuildContext): WebComp {
  const { settings } = element;
  const widget = getWidget(context, element, WebCompType.EMBED_WINDOW, {
    font_prefix: context.fonts.prefix,
    url: settings.type === EMBED_TYPE.LINK ? settings.url : "",
    code: settings.type === EMBED_TYPE.CODE ? settings.code : "",
  });
  applyCustomizerLayout(widget, element);
  applyCustomizerBorder(widget, settings);
  replaceClassList(widget, settings);
  return widget;
}

/**
 * The children have been built already, by the recursive call in `CustomizerBuilder.buildWidget`,
 * so this has to do no more than place them and lay them out.
 */
export function buildContainerWidget(
  element: ContainerData,
  context: BuildContext,
  children: SlotList,
): WebComp {
  const { settings } = element;
  const widget = getWidget(context, element, WebCompType.CONTAINER).setChildren(children);
  widget.style.display = "flex";
  // Both cases are written out, since a reused widget may still have the value of an earlier
  // setting.
  widget.style.flexWrap = settings.wrap ? "wrap" : "nowrap";
  applyFlexLayout(widget, settings);
  applyCustomizerLayout(widget, element);
  applyBackgroundStyle(widget, settings);
  applyCustomizerBorder(widget, settings);
  replaceClassList(widget, settings);
  return widget;
}

/** An image of the older layout that touches the top or bottom of its panel takes the panel's corners there. */
function getImageRadius(image: ImageData): string {
  const { legacy, borderRadius } = image.settings;
  // An image without a parent leaves this undefined. The padding test then fails, and the image
  // keeps its own radius on all corners.
  const parentSettings = image.parent?.settings as InstanceType<typeof CssLayout> | undefined;
  const isFlush = legacy && parentSettings?.paddingY === 0;
  // Index 0 is the first child and -1 the last. In a legacy panel without vertical padding, a
  // first image with radius 10 that has siblings below gets 4 at the top and 10 at the bottom. An
  // only child is both first and last, so it gets 4 everywhere.
  const [top, bottom] = [0, -1].map((index) =>
    isFlush && image.parent?.children.at(index) === image ? LEGACY_PANEL_RADIUS : borderRadius,
  );
  return `${top}px ${top}px ${bottom}px ${bottom}px`;
}

/** Returns at once; the image arrives later. */
export function buildImageWidget(element: ImageData, context: BuildContext): WebComp {
  const { settings } = element;
  // An element without a texture shows the default image. The checks below still allow for that
  // one to be missing, in which case the widget is styled but stays empty.
  const texture = settings.texture ?? defaultUiImage;
  const widget = getWidget(context, element, WebCompType.IMAGE);
  // Runs once right away, so that the widget has its size and border while the image loads, and
  // again when the content arrives, because that changes the children or the source that the
  // styles apply to.
  const restyle = () => {
    applyCustomizerLayout(widget, element);
    applyCustomizerBorder(widget, settings);
    replaceClassList(widget, settings);
    styleUniqueTargets(widget, {
      borderRadius: getImageRadius(element),
      ...getImageStyle(texture, settings.textureConfig),
    });
    // Has to stay behind the passes above, so that none of them can replace this height.
    if (BrowserInfo.isMacOS() && settings.heightType === DIMENSION_TYPE.FILL) widget.style.height = "auto";
  };
  // `||` also replaces an empty name, so the alternative text is never blank.
  widget.setAttribute("alt", texture?.getName() || "Custom Image");
  restyle();
  if (texture) {
    // The content is either the address of an image or an element. An address goes into `src` and
    // removes the child of an earlier element; an element becomes the only child. The callback may
    // run long after this function has returned, so it must not rely on the state of the build.
    void context.images.show(widget, texture, settings.textureConfig, (content) => {
      widget.setChildren(typeof content === "string" ? [] : [content]);
      if (typeof content === "string") widget.setAttribute("src", content);
      restyle();
    });
  }
  return widget;
}
