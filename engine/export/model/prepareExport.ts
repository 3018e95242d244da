/*
 * Takes the chosen objects of a scene through a fixed chain of steps whose result the writers
 * read. Meshes are awaited, objects become a flat list of records, parent placement and poses go
 * into those records, animations are extracted against them, and materials, UV sets and image
 * files come last. The record list is the shared state: later steps change its entries in place,
 * and parent links are positions in it. The class of the settings picks the branches for glTF, for
 * USDZ and for the formats without options.
 */
import { Animation } from "../../interactions/animation/animation";
import { flattenKeyframesMap } from "../../interactions/animation/keyframesMap";
import { AnimationPlaybackType } from "../../interactions/animation/playback";
import type { SceneLibrary } from "../../library/sceneLibrary";
import { waitForMeshes } from "../../objects/waitForMeshes";
import type { Camera } from "../../scene/cameras/camera";
import { ExportMeshData, type ExportObjectData } from "../../scene/plugin/exportObjectData";
import type { Plugin } from "../../scene/plugin/plugin";
import type { QeltTexture } from "../../textures/qeltTexture";
import {
  DestinationAR,
  Export3DFormats,
  ExportGltfSettings,
  type ExportSceneOptions,
  type ExportSettings,
  ExportUSDZSettings,
} from "../exportSettings";
import { makeUniqueNames, unlinkGeometriesAndMaterials } from "./arRecords";
import { bakePoses } from "./bakeRecords";
import { type ExportData, ExportHeaderData } from "./exportData";
import type { TexturePacker } from "./packMaterialTextures";
import { processMaterialsAndUVs } from "./processMaterialsAndUvs";
import { applyParentMatrices, processObjects } from "./processObjects";
import { processTextures } from "./processTextures";
import { toPrintable } from "./uniqueNames";

/**
 * What one export needs from the scene. Author and project may hold any characters, since they are
 * made printable before they reach the header.
 */
export interface ExportRequest extends Pick<ExportHeaderData, "author" | "project" | "projectUuid"> {
  readonly library: Pick<SceneLibrary, "uv1Library" | "getBaseValue">;
  readonly settings: ExportSettings;
  /** Each is exported with all that is below it. */
  readonly objects: readonly Plugin[];
  readonly camera: Camera | null;
  readonly animations: readonly Animation[];
}

/** For the formats that have no options. */
const FIXED_OPTIONS: ExportSceneOptions = {
  destinationAR: DestinationAR.NONE,
  useOnlyExportableMaterials: true,
  includeCamera: true,
};

/** Turns a part of a scene into the records, materials, images and animations that the writers read. */
export async function prepareExport(
  request: ExportRequest,
  getTextureCache: () => TexturePacker | undefined,
): Promise<ExportData> {
  const { library, settings, camera } = request;
  // At most one of these two is non-null, and both serve as format flags further down. When both
  // are null, the fixed options apply.
  const gltf = settings instanceof ExportGltfSettings ? settings.options : null;
  const usdz = settings instanceof ExportUSDZSettings ? settings.options : null;
  const { destinationAR, useOnlyExportableMaterials = false, includeCamera } = gltf ?? usdz ?? FIXED_OPTIONS;
  const header = new ExportHeaderData(
    toPrintable(request.author),
    toPrintable(request.project),
    request.projectUuid,
  );
  // Multiplies the header's own default instead of replacing it: a unit scale of 0.1 with a scale
  // factor of 2 leaves a fifth of it.
  header.unitMeters *= settings.unitScale * settings.scaleFactor;

  // The camera goes into a new array, so the caller's list stays as it was.
  const objects = camera && includeCamera ? [...request.objects, camera] : request.objects;
  const takesHidden = settings.useHiddenGeometries || gltf?.exportAll;
  // The records are built synchronously afterwards, so the meshes have to be there by then. Hidden
  // objects that won't be exported are left out, so they can't hold up the export.
  await waitForMeshes(
    objects
      .flatMap((object) => object.getChildrenAndThisRecursive())
      .filter((object) => takesHidden || object.isEffectivelyVisible()),
  );
  const isGltfAR = gltf !== null && destinationAR !== DestinationAR.NONE;
  const isAnimatedAR = isGltfAR && request.animations.length > 0;
  const isAnimated = (object: Plugin) => request.animations.some((animation) => animation.contains(object));
  // The camera leaves its parents behind even when whole scenes are exported.
  const leavingParents = settings.applyParentMatrix ? objects : camera ? [camera] : [];
  // The objects that leave their parents are split in two. An animated one with a parent gets an
  // extra record for that parent; one that isn't animated has the parent matrix multiplied into
  // its own record just below.
  const records = processObjects(library.uv1Library, objects, {
    withParents: leavingParents.filter((object) => object.parent && isAnimated(object)),
    bakeSubobjectTransformation: isAnimatedAR || usdz !== null,
    // The roots of a glTF file convert units and axes, which an animation would overwrite.
    wrapInGroup: gltf ? objects.some(isAnimated) : usdz?.moveToCenter,
    useHiddenGeometries: settings.useHiddenGeometries,
    useOnlyExportableMaterials,
    exportAll: gltf ? gltf.exportAll : settings.useHiddenGeometries,
  });
  applyParentMatrices(
    leavingParents.filter((object) => !isAnimated(object)),
    records,
  );

  const exported = new Set(records.map(({ boundLoId }) => boundLoId));
  // A mesh without joints gives a falsy result. One bound to joints "a" and "b" counts as lacking
  // when only "a" is among the records.
  const lacksJoint = (record: ExportObjectData) =>
    record instanceof ExportMeshData && record.jointIDs?.some((id) => !exported.has(id));
  // In glTF only meshes with a joint outside the export lose their live pose, because the others
  // can still follow their joints. The formats without options get every pose baked, and USDZ
  // none.
  if (!usdz) bakePoses(gltf ? records.filter(lacksJoint) : records);

  const written = usdz ? takeFirstAnimaton(request.animations) : gltf ? request.animations : [];
  // Extraction looks up the final record list, so it must follow the steps that add records and
  // shift indices. An animation that yields no data is dropped.
  const animations = written.flatMap(
    (animation) => animation.getExportData((object, key) => library.getBaseValue(object, key), records) ?? [],
  );
  if (isGltfAR) {
    if (isAnimatedAR || !gltf.arAndroidForcePreserveAnimations)
      unlinkGeometriesAndMaterials(records, animations);
    makeUniqueNames(records);
  }

  // Filled while the materials are converted, then read when the image files are made, so those
  // two calls can't change places.
  const sources = new Map<string, QeltTexture>();
  const materials = processMaterialsAndUVs(records, settings, destinationAR, sources);
  for (const named of [...records, ...materials]) named.name = toPrintable(named.name);
  // FBX keeps colour and opacity, and metalness and roughness, as separate images.
  const combine = settings.format !== Export3DFormats.FBX;
  const textures = await processTextures(materials, sources, {
    ...settings.textureSettings,
    getTextureCache,
    combineColorOpacity: combine,
    combineMetalRough: combine,
  });
  return { header, objects: records, materials, textures, animations };
}

/** USDZ holds one animation and can only repeat it, so a ping-pong one gets its way back as keys. */
export function takeFirstAnimaton([first]: readonly Animation[]): Animation[] {
  // An empty list gives an empty result. An animation with any other playback type is passed on as
  // the same object, not as a copy.
  if (first?.playbackType !== AnimationPlaybackType.PingPong) return first ? [first] : [];
  // The added keys and the new end go into a copy, so the scene's own animation keeps its length
  // and playback type.
  const thereAndBack = new Animation();
  thereAndBack.copy(first);
  for (const key of flattenKeyframesMap(thereAndBack.getKeyframes()).reverse())
    if (key.time !== first.end) thereAndBack.setKeyframe(null, { ...key, time: 2 * first.end - key.time });
  thereAndBack.end = 2 * first.end;
  thereAndBack.playbackType = AnimationPlaybackType.Repeat;
  return [thereAndBack];
}
