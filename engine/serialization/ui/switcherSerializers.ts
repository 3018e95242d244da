/*
 * Saves and loads the two switchers, whose swatches each join an image to an item of the scene.
 * The images and the items' indices are stored in two parallel lists, where equal positions belong
 * together. Loading takes two steps: applySettings reads the images and leaves them on the
 * element's settings, then loadReferences resolves the items, joins them to the images and removes
 * the temporary list. The order matters, as the second step has no other source for the images.
 */
import { LibraryObject } from "../../core/model/libraryObject";
import { UV_TYPE } from "../../geometry/geometry";
import type { UserInterface } from "../../ui/model/userInterface";
import {
  MaterialSwitcherData,
  MaterialSwitcherDataSettings,
} from "../../ui/model/widgets/materialSwitcherData";
import { ObjectSwitcherData, ObjectSwitcherDataSettings } from "../../ui/model/widgets/objectSwitcherData";
import type { SwitcherSettings } from "../../ui/model/widgets/switcherSettings";
import { type Dependencies, getDependency, getOrAddDependencyIndex } from "../nodeRecord";
import { orElse, plain } from "../records/fieldTable";
import type { TextureSlotRecord } from "../records/textureSlotRecord";
import { BACKGROUND_FIELDS, BORDER_FIELDS, CSS_FIELDS, FONT_FIELDS, LAYOUT_FIELDS } from "./styleFields";
import type { UserInterfaceNode } from "./userInterfaceNode";
import { type WidgetField, type WidgetLoading, WidgetSerializer } from "./widgetSerializer";

// The widgets that choose a variant or a material. Their references are their source, then the item of each swatch.

type SwitcherField = WidgetField<SwitcherSettings>;

const CHOICE_FIELDS: readonly SwitcherField[] = [
  {
    key: "sourceIndex",
    // Comes first in both tables, so the source is referenced before the items of the swatches.
    // Like them it has no reader here; loadReferences resolves it.
    write: (_settings, { element, node }) =>
      getOrAddDependencyIndex(element.getReferenceObject(), node.referenceDependencies),
  },
  // Before the background, most of which swatches ignore.
  plain("style"),
  plain("displayName"),
  plain("autoHide"),
];

const SWATCH_FIELDS: readonly SwitcherField[] = [
  plain("spacing"),
  plain("swatchSize"),
  orElse(plain("swatchPreserveAspectRatio"), false),
  plain("alignment"),
];

const SWATCH_IMAGES: SwitcherField = {
  key: "imageTextures",
  // Walks the same map as SWATCH_ITEMS, one its values and the other its keys. That is what keeps
  // the two lists in step.
  write: (settings, { node, helper }) =>
    [...settings.getPreviewConfigMap().values()].map((slot) =>
      helper.serializeTextureConfig(slot, node, UV_TYPE.TEXCOORD0),
    ),
};

/** For each image, the item that it shows. */
const SWATCH_ITEMS: SwitcherField = {
  key: "textureRefIndecies",
  // push returns the new length, so one less is the position of the item: with only the source in
  // the list, the first item gets 1. Nothing looks for an earlier entry, so an item that is also
  // the source is listed twice.
  write: (settings, { node }) =>
    [...settings.getPreviewConfigMap().keys()].map(
      (item) => node.referenceDependencies.push(item.getDatabaseId()) - 1,
    ),
};

const STYLE_FIELDS: readonly SwitcherField[] = [
  ...CSS_FIELDS,
  ...BORDER_FIELDS,
  ...FONT_FIELDS,
  ...BACKGROUND_FIELDS,
  ...LAYOUT_FIELDS,
];

/**
 * Holds what both switchers share in loading; a subclass supplies its table, its label and the
 * rule for repeated images.
 */
abstract class SwitcherSerializer<
  Kind extends UserInterface<SwitcherSettings>,
> extends WidgetSerializer<Kind> {
  /** The kind, as log messages name it. */
  protected abstract readonly label: string;
  /** Which of several images of one item counts. */
  protected abstract readonly winningImage: "first" | "last";

  /** The images wait on the element's settings until their items exist; the scene takes their textures from there. */
  protected override applySettings(settings: Kind["settings"], loading: WidgetLoading<Kind>): void {
    const { element, node, binaries, nodeDependencies, helper } = loading;
    const slots = (node.settings?.imageTextures ?? []) as TextureSlotRecord[];
    // A node without images leaves an empty list rather than none, which lets loadReferences tell
    // it from a switcher whose settings were never applied.
    element.settings.__preloadedPreviewConfigs__ = slots.map((slot) =>
      helper.deserializeTextureConfig(slot, node, binaries, nodeDependencies),
    );
    super.applySettings(settings, loading);
  }

  override loadReferences(node: UserInterfaceNode, element: Kind, references: Dependencies): void {
    const { label } = this;
    const { settings } = element;
    const slots = settings.__preloadedPreviewConfigs__;
    // Only reports the problem. The pairs below then have no slots, but the source is still set at
    // the end.
    if (!slots) {
      console.error(
        `Deserization error on '${label}'. '__preloadedPreviewConfigs__' are not initialzied while loading ${label} swatches!`,
      );
    }
    // Joined by position: the third index belongs to the third image. Images beyond the last index
    // are left out.
    const pairs = ((node.settings?.textureRefIndecies ?? []) as number[]).map((index, i) => ({
      item: getDependency(references, index, LibraryObject),
      slot: slots?.[i],
    }));
    if (pairs.some(({ item, slot }) => !item || !slot)) {
      console.info(`${label}: skipped incomplete preview pairs while loading swatches`);
    }
    // The flag is true for material switchers and false for object switchers. It matters when one
    // item occurs in several pairs.
    for (const { item, slot } of pairs) settings.setPreviewConfig(item, slot, this.winningImage === "last");
    // The list is only a hand-over between the two steps. Calling this method again without
    // applySettings before it would end up in the error branch above.
    delete settings.__preloadedPreviewConfigs__;
    // The element refuses sources of the wrong kind.
    element.setReferenceObject(
      getDependency(references, node.settings?.sourceIndex as number, LibraryObject),
    );
  }
}

export class ObjectSwitcherDataSerializer extends SwitcherSerializer<ObjectSwitcherData> {
  protected readonly label = "ObjectSwitcherData";
  protected readonly winningImage = "first";

  constructor() {
    super(ObjectSwitcherData, ObjectSwitcherDataSettings, [
      ...CHOICE_FIELDS,
      ...SWATCH_FIELDS,
      SWATCH_IMAGES,
      SWATCH_ITEMS,
      ...STYLE_FIELDS,
    ]);
  }
}

/** The fixed look of material switchers from before they stored one. */
const OLD_MATERIAL_SWITCHER_STYLE = new Map<string, unknown>([
  ["borderRadius", 25],
  ["fontColor", "#949494"],
]);

/**
 * Differs from the object switcher in includeHidden, in letting the last image of an item count,
 * and in the fallbacks for its style.
 */
export class MaterialSwitcherDataSerializer extends SwitcherSerializer<MaterialSwitcherData> {
  protected readonly label = "MaterialSwitcherData";
  protected readonly winningImage = "last";

  constructor() {
    super(MaterialSwitcherData, MaterialSwitcherDataSettings, [
      ...CHOICE_FIELDS,
      plain("includeHidden"),
      ...SWATCH_FIELDS,
      SWATCH_ITEMS,
      SWATCH_IMAGES,
      ...STYLE_FIELDS.map((field) => {
        // Looked up by stored key, not by the name of the setting. Only borderRadius and fontColor
        // match, so a node without a radius gets 25, while the other fields go into the table
        // unchanged. The shared STYLE_FIELDS aren't modified, so object switchers don't get these
        // fallbacks.
        const fallback = OLD_MATERIAL_SWITCHER_STYLE.get(field.key);
        return fallback === undefined ? field : orElse(field, fallback);
      }),
    ]);
  }
}
