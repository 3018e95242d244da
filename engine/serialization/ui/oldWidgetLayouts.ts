/*
 * Turns what old widgets stored into settings of today: presets of text, images and buttons, image
 * files and links. The constants of type field are placed in the serializers' tables and only
 * read, so a preset isn't stored again once its values are in the settings. The two exported
 * functions are called after the settings have been applied and finish on their own; they log
 * failures instead of passing them to the load.
 */
import { getImageBlobMimeType } from "../../core/files/fileTypes";
import { fetchAssetBlob } from "../../core/page/assets";
import { AppContext } from "../../core/settings/appContext";
import { createTextureFromFile } from "../../textures/createTextureFromFile";
import { createQeltFontFromBlob, type QeltFont } from "../../ui/model/qeltFont";
import { BUTTON_STYLE, type ButtonDataSettings } from "../../ui/model/widgets/buttonData";
import type { ImageData, ImageDataSettings } from "../../ui/model/widgets/imageData";
import type { TextDataSettings } from "../../ui/model/widgets/textData";
import { toBlob } from "../data/storedBinary";
import { storedField } from "../records/fieldTable";
import type { WidgetField, WidgetLoading } from "./widgetSerializer";

// Widgets once had presets in place of styles. A preset overrides the styles that its node has beside it.

const OLD_TEXT_STYLE = new Map<unknown, { size: number; weight: number; distanceY: number; color: string }>([
  ["Title", { size: 16, weight: 600, distanceY: 1.12, color: "#252525" }],
  ["Subtitle", { size: 14, weight: 600, distanceY: 1.14, color: "#949494" }],
  ["Label", { size: 11, weight: 400, distanceY: 1.18, color: "#949494" }],
  ["Paragraph", { size: 11, weight: 400, distanceY: 1.18, color: "#252525" }],
]);

/** The font of old titles, fetched once for all of them. */
const INTER_600: { font?: QeltFont; loading?: Promise<QeltFont> } = {};

/**
 * Keeps the finished font as well as returning it, so that titles loaded later can take it without
 * waiting.
 */
async function fetchInter600(): Promise<QeltFont> {
  const file = await fetchAssetBlob(`${AppContext.conf.assetsPath}/font/Inter-600.woff`);
  INTER_600.font = await createQeltFontFromBlob(file);
  return INTER_600.font;
}

/** Takes the element's own settings, since the font may arrive after the load. */
export async function applyOldTextStyle(settings: TextDataSettings, textStyle: unknown): Promise<void> {
  // No preset, or an unknown one, leaves the settings untouched.
  const style = OLD_TEXT_STYLE.get(textStyle);
  if (!style) return;
  settings.fontColor = style.color;
  settings.fontSettings.fontSize = style.size;
  settings.fontSettings.distanceY = style.distanceY;
  // Label and Paragraph end here and keep the font that they have. Title and Subtitle go on to the
  // shared one.
  if (style.weight !== 600) return;
  try {
    // The promise is stored before anything is awaited, so ten titles in one scene cause one
    // request.
    INTER_600.loading ??= fetchInter600();
    settings.font = INTER_600.font ?? (await INTER_600.loading);
  } catch (error) {
    // A failed promise would otherwise be reused by each later title. Clearing it lets the next
    // one try again, while this title keeps its current font.
    INTER_600.loading = undefined;
    console.warn("Failed to load the font of an old title:", error);
  }
}

const OLD_CONTAIN_STYLE = { paddingX: 16, paddingY: 8, borderRadius: 4 };
const OLD_COVER_STYLE = { paddingX: 0, paddingY: 0, borderRadius: 0 };

export const OLD_IMAGE_TYPE = storedField<ImageDataSettings, string>(
  "imagetype",
  undefined,
  (type, settings) => {
    // Anything other than "COVER" gets the contain look, with paddings of 16 and 8 and a radius of
    // 4.
    Object.assign(settings, type === "COVER" ? OLD_COVER_STYLE : OLD_CONTAIN_STYLE, { legacy: true });
  },
);

/** Old image widgets have their file among their own binaries. The load doesn't wait for it. */
export async function loadOldImage({ element, node, binaries }: WidgetLoading<ImageData>): Promise<void> {
  // A node without an index gets -1, for which the array has no entry, so the function ends at the
  // check below.
  const index = (node.settings?.imageDependencyIdx ?? -1) as number;
  const data = binaries[index];
  if (!data) return;
  try {
    // The type is worked out from the stored data, since the blob for the texture has to be
    // created with it.
    const type = await getImageBlobMimeType(toBlob(data));
    const texture = await createTextureFromFile(
      new Blob([data], { type }),
      node.binaryDependencies[index] ?? "",
    );
    if (texture === null) return;
    element.settings.texture = texture;
    // Emitted after the assignment, so a listener that looks at the settings finds the texture
    // there.
    element.settings.sigLegacyTextureLoaded.emit(texture);
  } catch (error) {
    console.warn(`Failed to load the image of "${node.name}":`, error);
  }
}

type Palette = Partial<ButtonDataSettings>;

/**
 * What both button presets have in common. It shares no key with the light or the dark palette, so
 * neither overrides the other.
 */
const OLD_BUTTON: Palette = {
  backgroundHover: "#ffffff",
  backgroundHoverEnabled: true,
  fontHoverColor: "#252525",
  borderHoverEnabled: true,
  borderThickness: 1,
};
const OLD_LIGHT: Palette = {
  background: "#efefef",
  borderColor: "#efefef",
  borderHoverColor: "#d0d0d0",
  fontColor: "#252525",
  fontHoverEnabled: false,
};
const OLD_DARK: Palette = {
  background: "#252525",
  borderColor: "#252525",
  borderHoverColor: "#252525",
  fontColor: "#fcfcfc",
  fontHoverEnabled: true,
};

export const OLD_BUTTON_STYLE = storedField<ButtonDataSettings, string>(
  "buttonStyle",
  undefined,
  (style, settings) => {
    // A node without a style keeps its own colours. Any style other than LIGHT is taken as dark.
    if (style) Object.assign(settings, OLD_BUTTON, style === BUTTON_STYLE.LIGHT ? OLD_LIGHT : OLD_DARK);
  },
);

/** Images and buttons once opened a link by themselves, which is an interaction now. */
export const OLD_LINK: WidgetField<unknown> = {
  key: "href",
  // Acts on the element and not on the settings. An empty href creates nothing, and missing
  // appendParameters count as false.
  read: ({ href, appendParameters }, _settings, { element, helper }) => {
    if (href) helper.createInteractionFromUISettings(element, String(href), Boolean(appendParameters));
  },
};
