import { sha256 } from "@noble/hashes/sha2.js";
import { uint8ArrayToHexString } from "../../core/files/hash";
import { Camera } from "../../scene/cameras/camera";
import type { Plugin } from "../../scene/plugin/plugin";
import type { SceneLibrary } from "../sceneLibrary";
import { DYNAMIC_STATE } from "../settings/viewerSettings";
import { rewind } from "./baseState";
import { getRestorableInput } from "./playerState";
import { findListedUploads, getUploads, type Placements } from "./readSceneState";
import { type ProjectState, type SceneConfiguration, withoutRecords } from "./stateRecords";

const getCameraKey = (camera: Plugin) => camera.instanceId || camera.getName();

/** The camera counts only when it is one of the scene's own. */
export function getShareableConfiguration(
  library: SceneLibrary,
  placements: Placements,
  camera?: Plugin | null,
): SceneConfiguration {
  const choices = library.getCurrentConfigurationState();
  const configuration = {
    projectStates: [
      ...choices,
      ...withoutRecords(library.getSceneState(), choices),
      ...library.getFUIVisibilityState(placements),
    ],
    ...library.getAdditionalInteractionConfigData(),
  };
  const activeCamera = camera && getCameraKey(camera);
  const isSceneCamera = (object: Plugin) => object instanceof Camera && getCameraKey(object) === activeCamera;
  return activeCamera && library.getAllRecursive().some(isSceneCamera)
    ? { ...configuration, activeCamera }
    : configuration;
}

/** As a host writes it, or as it comes from another engine. */
const byNames = (record: ProjectState) =>
  Object.fromEntries(Object.entries(record).filter(([key]) => !key.endsWith("_instanceId"))) as ProjectState;

/**
 * Starts from the base state, so that earlier choices don't matter; only sounds and pending actions go on, and
 * uploaded images stay where the configuration lists them. The caller runs `loadPendingTransformations` afterwards.
 */
export function loadConfiguration(library: SceneLibrary, configuration: SceneConfiguration): void {
  const { projectStates } = configuration;
  rewind(library, findListedUploads(library, projectStates));
  library.highlightController.clear();
  library.zintaraPendingTransformationsToLoad.length = 0;
  const applied = library.setCurrentConfigurationState(library.projectStatesToCurrStateProps(projectStates));
  library.setProjectStateFromConfiguration(
    withoutRecords(projectStates, [...applied, ...applied.map(byNames)]),
  );
  library.setProjectExtraStateDataFromConfiguration(configuration);
}

const IDENTIFIER_BYTES = 16;

/**
 * What has been entered for the scene's variables, such as a lettering or a size. Unchanged inputs count too: a page that
 * was opened with a configuration, or published one, has other base values than the next visitor's.
 */
const getInputs = ({ variableLibrary }: SceneLibrary) =>
  variableLibrary.getAll().map((variable) => [variable.getName(), getRestorableInput(variable)]);

/** Names the AR files of what is visible now; "" stands for the project's default files. Stored files rely on the hash. */
export function getConfigurationIdentifier(
  library: SceneLibrary,
  projectStates?: readonly ProjectState[] | null,
): string {
  const selection = library.getARSelection();
  const { dynamicGeneration } = library.zintaraSettings.arSettings;
  const states = [
    ...(projectStates ??
      (dynamicGeneration === DYNAMIC_STATE.OFF ? [] : library.getCurrentConfigurationState(true))),
    ...(dynamicGeneration === DYNAMIC_STATE.ON ? library.getSceneState(selection, true) : []),
  ];
  const inputs = dynamicGeneration === DYNAMIC_STATE.ON ? getInputs(library) : [];
  if (!selection && states.length === 0 && inputs.length === 0) return "";
  // The states give only the names of uploaded images, and many visitors have an "image.jpg".
  const uploads = dynamicGeneration === DYNAMIC_STATE.ON ? getUploads(library) : [];
  const uploadIds = uploads.map(({ texture }) => texture.getDatabaseId()).join();
  const text =
    JSON.stringify(states) +
    (selection ? "selection" : "") +
    uploadIds +
    (inputs.length > 0 ? JSON.stringify(inputs) : "");
  return uint8ArrayToHexString(sha256(new TextEncoder().encode(text)).subarray(0, IDENTIFIER_BYTES));
}
