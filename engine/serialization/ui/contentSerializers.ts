/*
 * Saves and loads text, buttons, images, dividers and embeds, each through a table of fields given
 * to the base serializer. Fields for old layouts stand at the end of the tables, so that what they
 * set replaces the styles read before them. Text and images also start an asynchronous step after
 * their settings are applied, which the load doesn't wait for.
 */
import { UV_TYPE } from "../../geometry/geometry";
import { ButtonData, ButtonDataSettings } from "../../ui/model/widgets/buttonData";
import { DividerData, DividerDataSettings } from "../../ui/model/widgets/dividerData";
import { EmbedData, EmbedDataSettings } from "../../ui/model/widgets/embedData";
import { ImageData, ImageDataSettings } from "../../ui/model/widgets/imageData";
import { TextData, TextDataSettings } from "../../ui/model/widgets/textData";
import { orElse, plain } from "../records/fieldTable";
import type { TextureSlotRecord } from "../records/textureSlotRecord";
import {
  applyOldTextStyle,
  loadOldImage,
  OLD_BUTTON_STYLE,
  OLD_IMAGE_TYPE,
  OLD_LINK,
} from "./oldWidgetLayouts";
import { BACKGROUND_FIELDS, BORDER_FIELDS, CSS_FIELDS, FONT_FIELDS, LAYOUT_FIELDS } from "./styleFields";
import { type WidgetField, type WidgetLoading, WidgetSerializer } from "./widgetSerializer";

// The widgets that refer to no other node than a texture.

const TEXT = orElse(plain("expressionInput", "text"), "");

export class TextDataSerializer extends WidgetSerializer<TextData> {
  constructor() {
    super(TextData, TextDataSettings, [TEXT, ...CSS_FIELDS, ...FONT_FIELDS, ...LAYOUT_FIELDS]);
  }

  protected override applySettings(settings: TextDataSettings, loading: WidgetLoading<TextData>): void {
    super.applySettings(settings, loading);
    // Runs after the base has applied the settings, because the preset has to win over them.
    // Colour, size and line distance are set before this call returns; only the font of a title
    // may come later.
    void applyOldTextStyle(loading.element.settings, loading.node.settings?.textStyle);
  }
}

/**
 * OLD_BUTTON_STYLE has to stay behind the background, border and font groups, or their stored
 * values would replace the preset's colours.
 */
export class ButtonDataSerializer extends WidgetSerializer<ButtonData> {
  constructor() {
    super(ButtonData, ButtonDataSettings, [
      TEXT,
      ...LAYOUT_FIELDS,
      ...BACKGROUND_FIELDS,
      ...BORDER_FIELDS,
      ...FONT_FIELDS,
      ...CSS_FIELDS,
      OLD_BUTTON_STYLE,
      OLD_LINK,
    ]);
  }
}

const IMAGE_TEXTURE: WidgetField<ImageDataSettings> = {
  key: "imageTexture",
  write: ({ textureConfig }, { node, helper }) =>
    helper.serializeTextureConfig(textureConfig, node, UV_TYPE.TEXCOORD0),
  // The slot is copied into the textureConfig that the settings already have. Without a slot that
  // config stays as it is.
  read: ({ imageTexture }, { textureConfig }, { node, binaries, nodeDependencies, helper }) => {
    const slot = helper.deserializeTextureConfig(
      imageTexture as TextureSlotRecord,
      node,
      binaries,
      nodeDependencies,
    );
    if (slot) textureConfig.copy(slot);
  },
};

/**
 * OLD_IMAGE_TYPE sets paddings and the corner radius, so it comes after LAYOUT_FIELDS, which reads
 * the radius too.
 */
export class ImageDataSerializer extends WidgetSerializer<ImageData> {
  constructor() {
    super(ImageData, ImageDataSettings, [
      IMAGE_TEXTURE,
      ...BORDER_FIELDS,
      ...CSS_FIELDS,
      ...LAYOUT_FIELDS,
      OLD_IMAGE_TYPE,
      OLD_LINK,
    ]);
  }

  protected override applySettings(settings: ImageDataSettings, loading: WidgetLoading<ImageData>): void {
    super.applySettings(settings, loading);
    // Works on the element's settings rather than on the argument, as the texture arrives after
    // this method has returned.
    void loadOldImage(loading);
  }
}

export class DividerDataSerializer extends WidgetSerializer<DividerData> {
  constructor() {
    super(DividerData, DividerDataSettings, [...CSS_FIELDS, ...BACKGROUND_FIELDS, ...LAYOUT_FIELDS]);
  }
}

export class EmbedDataSerializer extends WidgetSerializer<EmbedData> {
  constructor() {
    super(EmbedData, EmbedDataSettings, [
      plain("type"),
      plain("code"),
      plain("url"),
      ...CSS_FIELDS,
      ...LAYOUT_FIELDS,
      ...BORDER_FIELDS,
    ]);
  }
}
