/*
 * Saves and loads hotspots, including two older layouts. The plain settings go through a field
 * table, while the image's texture slot is handled apart from it. Loading fills temporary
 * settings, passes them to the hotspot, and only then deals with old data: a marker image stored
 * as a binary, which arrives later, and an interaction whose triggers must be pointed at the
 * hotspot.
 */
import { removeExtension } from "../../core/files/fileNames";
import { getImageBlobMimeType } from "../../core/files/fileTypes";
import { UV_TYPE } from "../../geometry/geometry";
import { Interaction } from "../../interactions/model/interaction";
import { createInteractionPropertyObject } from "../../interactions/model/objectReference";
import { Hotspot } from "../../objects/hotspot/hotspot";
import { getImageInfo } from "../../objects/hotspot/hotspotImageInfo";
import { HotspotSettings } from "../../objects/hotspot/hotspotSettings";
import { createTextureFromFile } from "../../textures/createTextureFromFile";
import { DataDeserializerHelper } from "../data/dataDeserializerHelper";
import { DataSerializerHelper } from "../data/dataSerializerHelper";
import type { FileStatisticsTracker } from "../data/fileStatisticsTracker";
import { type Binaries, type Dependencies, getDependency } from "../nodeRecord";
import { type Field, orElse, plain, readFields, storedField, writeFields } from "../records/fieldTable";
import {
  deserializeLibraryObject,
  type LibraryObjectNode,
  serializeLibraryObject,
} from "../records/libraryObjectNode";
import type { TextureSlotRecord } from "../records/textureSlotRecord";
import { LibraryObjectSerializer, type SerializedObject } from "../serializer";

/**
 * `settingsId` has no reader, so loading doesn't take the id from the record through this table.
 */
const FIELDS: readonly Field<HotspotSettings>[] = [
  { key: "settingsId", write: ({ id }) => id },
  orElse(plain("visibleImage"), false),
  orElse(plain("customWidth"), 0),
  plain("activeCustomDimensions", "activeCustomSize"),
  storedField<HotspotSettings, unknown>(
    "hoverSize",
    ({ hoverSize }) => hoverSize,
    (stored, settings) => {
      // Anything but a number is ignored, which leaves the default in place.
      if (typeof stored === "number") settings.hoverSize = stored;
    },
  ),
  storedField<HotspotSettings, unknown>(
    "activeHoverSize",
    ({ activeHoverSize }) => activeHoverSize,
    (stored, settings) => {
      // Turns other stored kinds into a flag: 0 becomes false and 1 becomes true.
      settings.activeHoverSize = Boolean(stored);
    },
  ),
  orElse(plain("fade"), 0),
];

/** Old nodes hold the marker image as their first binary. */
async function loadOldImage(hotspot: Hotspot, data: BlobPart, fileName: string): Promise<void> {
  try {
    // The stored bytes carry no MIME type, so it is worked out from a first, untyped blob.
    const file = new Blob([data], { type: await getImageBlobMimeType(new Blob([data])) });
    // The result isn't used here, but a failure skips the texture and ends in the warning below.
    await getImageInfo(file, removeExtension(fileName));
    hotspot.settings.texture = await createTextureFromFile(file, fileName);
  } catch (error) {
    console.warn(`Failed to load the image of "${hotspot.getName()}":`, error);
  }
}

/** Old hotspots owned an interaction, whose triggers didn't name them. */
function adoptOldInteraction(hotspot: Hotspot, node: LibraryObjectNode, dependencies: Dependencies): void {
  // Only the first index is used. Without the list it is undefined, which `getDependency` turns
  // into null, so nothing happens for newer nodes.
  const [index] = (node as { interactionsListIndices?: readonly number[] }).interactionsListIndices ?? [];
  getDependency(dependencies, index, Interaction)?.forEachTrigger((trigger) => {
    trigger.object = createInteractionPropertyObject("PLUGIN", hotspot);
  });
}

export class HotspotSerializer extends LibraryObjectSerializer<Hotspot> {
  serialize(
    _tracker: FileStatisticsTracker,
    hotspot: Hotspot,
    _serializeBinaryData?: boolean,
    helper = new DataSerializerHelper(),
  ): SerializedObject<LibraryObjectNode> {
    const node = serializeLibraryObject(hotspot);
    const imageTexture = helper.serializeTextureConfig(
      hotspot.settings.textureConfig,
      node,
      UV_TYPE.TEXCOORD0,
    );
    node.settings = { ...writeFields(FIELDS, hotspot.settings), imageTexture };
    return { node, binaryDependencies: [] };
  }

  deserialize(
    node: LibraryObjectNode,
    hotspot: Hotspot,
    binaries: Binaries = [],
    dependencies: Dependencies = [],
    helper = new DataDeserializerHelper(),
  ): void {
    deserializeLibraryObject(hotspot, node);
    const settings = readFields(FIELDS, node.settings, new HotspotSettings());
    // Read outside `FIELDS`, because resolving a slot needs the node, its binaries and its
    // dependencies, which field readers don't get.
    const { imageTexture } = (node.settings ?? {}) as { imageTexture?: TextureSlotRecord };
    const slot = helper.deserializeTextureConfig(imageTexture, node, binaries, dependencies);
    // Copied into the config that the new settings already have; without a slot, that one keeps
    // its defaults.
    if (slot) settings.textureConfig.copy(slot);
    // Has to come before the texture is cleared, or the hotspot would be given settings without
    // it.
    hotspot.setSettings(settings);
    settings.texture = null; // or the texture would keep these temporary settings alive

    // Not awaited, so `deserialize` returns before the image is there. `loadOldImage` catches its
    // own errors, and starting it after `setSettings` keeps that call from overwriting its
    // texture. The binary's id serves as the file name.
    if (binaries[0]) void loadOldImage(hotspot, binaries[0], node.binaryDependencies[0] ?? "");
    adoptOldInteraction(hotspot, node, dependencies);
  }

  makeInstance(id: string, settings?: HotspotSettings | null, instanceId?: string | null): Hotspot {
    return new Hotspot(settings ?? undefined, undefined, id, instanceId);
  }

  override makeSettingsInstance(id?: string): HotspotSettings {
    return new HotspotSettings(id);
  }
}
