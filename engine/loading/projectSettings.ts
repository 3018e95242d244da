/** The `settings` of a project node, written and read side by side. */
import { Vector3 } from "../core/math";
import { MouseFollowSettings } from "../core/settings/mouseFollowSettings";
import type { PreviewControlsSettings } from "../core/settings/previewControlsSettings";
import type { GroundPlaneSettings } from "../library/groundPlane";
import type { SceneLibrary } from "../library/sceneLibrary";
import { PostprocessOptions } from "../library/settings/postprocessOptions";
import { TextureBakerQuality, TextureBakerResolutions } from "../materials/textureBakeSettings";
import { Plugin } from "../scene/plugin/plugin";
import { PluginSelection } from "../scene/selection/pluginSelection";
import { GamepadBindingsSerializer } from "../serialization/items/gamepadBindingsSerializer";
import { type Dependencies, getDependency, type NodeRecord } from "../serialization/nodeRecord";
import { readSwitch } from "../serialization/records/fieldTable";
import { PostprocessOptionsSerializer } from "../serialization/settings/postprocessOptionsSerializer";
import { RendererSettingsSerializer } from "../serialization/settings/rendererSettingsSerializer";
import { ViewerSettingsSerializer } from "../serialization/settings/viewerSettingsSerializer";
import { QeltTexture } from "../textures/qeltTexture";

/**
 * The reader's types are derived from what the writers return, so renaming a stored field in a
 * writer breaks the reader at compile time.
 */
type Written = ReturnType<typeof writeProjectSettings>;
type PreviewRecord = ReturnType<typeof writePreviewSettings>;
/**
 * Both are positions in the project's nodeDependencies, with -1 for a camera that isn't listed.
 */
export type OrbitRecord = { mainCameraIdx: number; attachedCameraIdx: number };

/** Older projects lack any of the groups. */
export interface ProjectData extends NodeRecord {
  settings?: Partial<Written> | null;
  childrenDependencyIndices?: number[];
  /** Indices into the customizers among the dependencies, not into the dependencies themselves. */
  uiChildrenDependencyIndices?: number[];
}

/**
 * What readGroundPlane makes of a stored record without touching the library, so the caller
 * decides when to apply it.
 */
export interface GroundPlaneData {
  readonly settings: GroundPlaneSettings;
  readonly opacityTexture: QeltTexture | null;
  readonly lightmapTexture: QeltTexture | null;
}

/** Appends to the dependencies what the settings name and the project doesn't list yet. */
export function writeProjectSettings(
  library: SceneLibrary,
  orbitSettings: OrbitRecord,
  dependencies: string[],
) {
  // The caller has already computed indices into the dependencies, so the writers below may only
  // append to them. Inserting or sorting would make the stored child and camera indices point to
  // other nodes.
  const { rendererSettings } = library;
  return {
    effectsSettings: new PostprocessOptionsSerializer().serialize(rendererSettings.postprocessOptions),
    orbitSettings,
    previewSettings: writePreviewSettings(library.previewControlsSettings),
    gamepadBindings: new GamepadBindingsSerializer().serialize(library.gamepadBindings),
    rendererSettings: new RendererSettingsSerializer().serialize(rendererSettings),
    groundPlaneSettings: writeGroundPlane(library, dependencies),
    ssrSelection: writeSsrSelection(library, dependencies),
    zintaraSettings: new ViewerSettingsSerializer().serialize(library.zintaraSettings, dependencies).node,
  };
}

/** The settings that refer to no node. */
export function readRenderSettings(library: SceneLibrary, data: ProjectData): void {
  // These serializers take the whole node data, not just their group, and write into the library's
  // existing objects.
  new PostprocessOptionsSerializer().deserialize(data, library.rendererSettings.postprocessOptions);
  new RendererSettingsSerializer().deserialize(data, library.rendererSettings);
  new GamepadBindingsSerializer().deserialize(data, library.gamepadBindings);
}

/**
 * Reads into a new object, so the effects of a project can be had without changing those of a
 * library.
 */
export function readEffects(data: ProjectData): PostprocessOptions {
  const effects = new PostprocessOptions();
  new PostprocessOptionsSerializer().deserialize(data, effects);
  return effects;
}

/** The settings that need the scene to be in the library. */
export function readSceneSettings(
  library: SceneLibrary,
  data: ProjectData,
  dependencies: Dependencies,
): void {
  // Without settings each group is undefined. The preview, ground plane and selection groups are
  // then skipped, and the library keeps its current values for them.
  const { previewSettings, zintaraSettings, groundPlaneSettings, ssrSelection } = data.settings ?? {};
  if (previewSettings) readPreviewSettings(previewSettings, library.previewControlsSettings);
  // Called even when its group is missing. It gets the list of ids, whereas the ground plane and
  // the selection look up loaded items in dependencies.
  new ViewerSettingsSerializer().deserialize(zintaraSettings, library.zintaraSettings, data.nodeDependencies);
  if (groundPlaneSettings) {
    const { settings, opacityTexture, lightmapTexture } = readGroundPlane(groundPlaneSettings, dependencies);
    library.setGroundPlaneSettings(settings);
    library.toggleGroundPlane(readSwitch(groundPlaneSettings.enabled, false));
    // A texture that can't be found is skipped, so the plane keeps whatever texture it had.
    setKeptTexture(opacityTexture, (texture) => library.setGroundPlaneOpacityTexture(texture));
    setKeptTexture(lightmapTexture, (texture) => library.setGroundPlaneLightmapTexture(texture));
  }
  if (ssrSelection) {
    // The index alone doesn't tell what was selected, so isObject picks the class that the
    // dependency must have: a single plugin or a saved selection.
    const { enabled, isObject, selectionIdx } = ssrSelection;
    library.setSsrOnlySelection(readSwitch(enabled, false));
    library.setSsrSelection(
      getDependency<Plugin | PluginSelection>(
        dependencies,
        selectionIdx,
        isObject ? Plugin : PluginSelection,
      ),
    );
  }
}

/** Setting a texture cleans up the unused ones, and the plane doesn't use it yet. */
function setKeptTexture(texture: QeltTexture | null, set: (texture: QeltTexture) => void): void {
  // The flag drops as soon as set returns, so set must have put the texture to use by then.
  if (!texture) return;
  texture.noCleanup = true;
  set(texture);
  texture.noCleanup = false;
}

/**
 * Some stored names differ from the live ones: sensitivity is kept as factor, and enabledVisible
 * as visible. readPreviewSettings has to mirror any change made here.
 */
function writePreviewSettings(settings: PreviewControlsSettings) {
  const { enabled, delaySeconds, sensitivity, invertAxes } = settings.mouseFollow;
  return {
    mouseFollow: { enabled, delaySeconds, factor: sensitivity, invertAxes },
    enabled: settings.enabled,
    visible: settings.enabledVisible,
    dampingFactor: settings.dampingFactor,
    sensitivityRotate: settings.rotationSensitivity,
    sensitivityPan: settings.panningSensitivity,
    sensitivityDolly: settings.dollySensitivity,
    dollyToCursor: settings.dollyToCursor,
  };
}

/** In older projects the switches of the whole group are those of `mouseFollow`. */
function readPreviewSettings(stored: Partial<PreviewRecord>, settings: PreviewControlsSettings): void {
  // The type gains visible because writePreviewSettings puts that switch only on the group, while
  // older records have it here.
  const follow: Partial<PreviewRecord["mouseFollow"]> & { visible?: boolean } = stored.mouseFollow ?? {};
  settings.dampingFactor = stored.dampingFactor ?? settings.dampingFactor;
  // Either switch turns the group on: enabled false with mouseFollow.enabled true gives true.
  settings.enabled = readSwitch(stored.enabled, false) || readSwitch(follow.enabled, false);
  // The older place wins if it has a value, and with neither stored the controls are visible.
  settings.enabledVisible = readSwitch(follow.visible ?? stored.visible, true);

  // Starts from defaults, so a missing factor or delay gives the default, not the value the
  // library had. The numbers of the group itself do keep the library's value. In both cases a
  // stored 0 is kept, since ?? replaces only null and undefined.
  const mouseFollow = new MouseFollowSettings();
  mouseFollow.enabled = readSwitch(follow.enabled, false);
  mouseFollow.sensitivity = follow.factor ?? mouseFollow.sensitivity;
  mouseFollow.delaySeconds = follow.delaySeconds ?? mouseFollow.delaySeconds;
  mouseFollow.invertAxes = readSwitch(follow.invertAxes, false);
  settings.mouseFollow.copy(mouseFollow);

  settings.rotationSensitivity = stored.sensitivityRotate ?? settings.rotationSensitivity;
  settings.panningSensitivity = stored.sensitivityPan ?? settings.panningSensitivity;
  settings.dollySensitivity = stored.sensitivityDolly ?? settings.dollySensitivity;
  settings.dollyToCursor = readSwitch(stored.dollyToCursor, settings.dollyToCursor);
}

function writeGroundPlane(library: SceneLibrary, dependencies: readonly string[]) {
  const { size, opacity, color, bakerSettings, blackPoint, whitePoint, baked } =
    library.getGroundPlaneSettings();
  // Nothing is appended here, so a texture must be listed already. One that is absent or not
  // listed is stored as -1.
  const indexOf = (texture: QeltTexture | null) => (texture ? dependencies.indexOf(texture.databaseId) : -1);
  return {
    version: 1,
    enabled: library.isGroundPlaneEnabled(),
    size,
    opacity,
    color: color.toArray() as number[],
    opacityTextureIdx: indexOf(library.getGroundPlaneOpacityTexture()),
    resolution: bakerSettings.resolution,
    quality: bakerSettings.quality,
    sampleCount: bakerSettings.sampleCount,
    denoiser: bakerSettings.denoiser,
    blackPoint,
    whitePoint,
    baked,
    lightmapTextureIdx: indexOf(library.getGroundPlaneLightmapTexture()),
  };
}

/**
 * Size and opacity are taken as stored, while the other settings have fallbacks. A record without
 * the baking fields gets automatic resolution, high quality, 64 samples and the denoiser on;
 * without a color the plane is white.
 */
export function readGroundPlane(
  stored: Written["groundPlaneSettings"],
  dependencies: Dependencies,
): GroundPlaneData {
  return {
    settings: {
      size: stored.size,
      color: new Vector3().fromArray(stored.color ?? [1, 1, 1]),
      opacity: stored.opacity,
      bakerSettings: {
        resolution: stored.resolution ?? TextureBakerResolutions.AUTO,
        quality: stored.quality ?? TextureBakerQuality.HIGH,
        sampleCount: stored.sampleCount ?? 64,
        denoiser: readSwitch(stored.denoiser, true),
      },
      blackPoint: stored.blackPoint ?? 0,
      whitePoint: stored.whitePoint ?? 1,
      baked: readSwitch(stored.baked, false),
    },
    opacityTexture: getDependency(dependencies, stored.opacityTextureIdx, QeltTexture),
    lightmapTexture: getDependency(dependencies, stored.lightmapTextureIdx, QeltTexture),
  };
}

/**
 * Only a single live plugin is added to the dependencies; a saved selection must be listed already
 * or is stored as -1.
 */
function writeSsrSelection(library: SceneLibrary, dependencies: string[]) {
  const selection = library.getSsrSelection();
  const id = selection?.databaseId ?? "";
  const isObject = selection instanceof Plugin;
  // The push comes before the index is looked up: with a and b listed, a newly added plugin gets
  // index 2.
  if (isObject && !dependencies.includes(id) && library.isLiveResolvableNodeId(id)) dependencies.push(id);
  return { enabled: library.getSsrOnlySelection(), isObject, selectionIdx: dependencies.indexOf(id) };
}
