import { FilePurpose } from "../../api/enums";
import type { NodeInfo } from "../../api/records/nodeInfo";
import { ViewCameraType } from "../../core/enums";
import { sceneObjects } from "../../core/model/sceneObjects";
import type { ProjectFile } from "../../core/settings/projectInfo";
import type { Signal } from "../../core/signal";
import { DataSet } from "../../expressions/dataSet";
import type { Expression } from "../../expressions/expression";
import { Variable } from "../../expressions/variable";
import { ITEM_KINDS, type ItemKind, type ItemOf } from "../../library/itemKinds";
import type { SceneLibrary } from "../../library/sceneLibrary";
import type { PostprocessOptions } from "../../library/settings/postprocessOptions";
import { Camera } from "../../scene/cameras/camera";
import { EmptyObject } from "../../scene/groups/emptyObject";
import { Plugin } from "../../scene/plugin/plugin";
import type { Dependencies } from "../../serialization/nodeRecord";
import { readSwitch } from "../../serialization/records/fieldTable";
import type { UserInterface } from "../../ui/model/userInterface";
import { Customizer } from "../../ui/model/widgets/customizer";
import {
  type GroundPlaneData,
  type ProjectData,
  readEffects,
  readGroundPlane,
  readRenderSettings,
  readSceneSettings,
} from "../projectSettings";
import type { StoredItem } from "../storedItem";
import { type GraphLoad, pickAt, renameIdentifiers } from "./graphLoad";
import { QeltImportType } from "./importType";
import { syncChildren } from "./syncChildren";

/**
 * The fields of returned data, in the order in which their items go into the library. Materials and textures go there
 * with the objects that use them, and interaction groups at once.
 */
const ITEM_FIELDS = {
  TransformationState: "transformationStates",
  PluginSelection: "pluginSelections",
  Sound: "sounds",
  Animation: "animations",
  Interaction: "interactions",
  GeometryUV1Data: "uv1Data",
  QeltEvent: "eventsAPI",
} as const satisfies Record<
  Exclude<ItemKind, "Variable" | "DataSet" | "Material" | "Texture" | "InteractionGroup">,
  string
>;
type ItemFields = typeof ITEM_FIELDS;
const ITEM_FIELD_LIST = Object.entries(ITEM_FIELDS) as [keyof ItemFields, ItemFields[keyof ItemFields]][];
type LoadedItems = { readonly [Kind in keyof ItemFields as ItemFields[Kind]]: ItemOf<Kind>[] };

/** The parts of a project that was loaded without being added to the library. */
export interface SceneLoadedData extends LoadedItems {
  readonly sceneGroup: Plugin;
  readonly variables: Variable[];
  readonly dataSets: DataSet[];
  /** The formulas of all loaded items, to be interpreted once the variables and objects are in the library. */
  readonly expressions: Expression[];
  /** To be called after that. */
  readonly placeSkins: () => void;
  /** Only with the scene's settings. */
  readonly effects?: PostprocessOptions;
  readonly groundPlane?: GroundPlaneData | null;
}

/** The project files that are images of the viewer's own controls. */
const VIEWER_IMAGES: ReadonlySet<string> = new Set([
  FilePurpose.LOADING_CUSTOM,
  FilePurpose.PLAY_BUTTON_CUSTOM,
  FilePurpose.INTERACTION_PROMPT,
  FilePurpose.WEBXR_ENTER_BUTTON,
  FilePurpose.WEBXR_EXIT_BUTTON,
  FilePurpose.AR_BUTTON,
]);

const ofClass = <Item>(entries: Dependencies, Class: abstract new (...args: never[]) => Item): Item[] =>
  entries.filter((entry): entry is Item => entry instanceof Class);

function claimCustomizers(load: GraphLoad, data: ProjectData, dependencies: Dependencies): UserInterface[] {
  const customizers = ofClass(dependencies, Customizer);
  return load.claimChildren<UserInterface>(
    null,
    pickAt(customizers, data.uiChildrenDependencyIndices, Customizer),
  );
}

/** Adds the variables that replace the events of older interactions. */
function installCreatedEventVariables({ library, deserializer, nameChanges }: GraphLoad): void {
  for (const [eventName, variable] of deserializer.eventVariables.eventToVarConvertMap) {
    library.variableLibrary.add(variable);
    if (variable.getName() !== eventName) nameChanges.set(eventName, variable.getName());
  }
}

/**
 * Makes the project the library's scene, in one piece, so that no frame shows half of it. Top-level objects and panels
 * that the project lacks are removed.
 */
export function loadProjectNodeIntoLibrary(
  load: GraphLoad,
  node: NodeInfo,
  dependencies: Dependencies,
): void {
  const { library, deserializer } = load;
  const { background } = library.rendererSettings;
  const data: ProjectData = node.data;
  // Damaged settings must not cost the scene, whose items are in the library by now.
  load.attempt(node, () => readRenderSettings(library, data));
  const objects = load.claimChildren(
    null,
    pickAt<Plugin>(dependencies, data.childrenDependencyIndices, Plugin),
  );
  syncChildren<Plugin>(library, [...library.getAll()], objects, null);
  load.syncUserInterfaces(library.uiLibrary.getAll(), claimCustomizers(load, data, dependencies), null);
  load.loadUnresolvedVariables();
  const placeSkins = load.loadReferences();
  installCreatedEventVariables(load);
  load.adoptFormulas();
  // Plain numbers have had their values since they were read.
  load.interpretAllExpressions(library.getAllRecursive());
  load.interpretAllExpressions(library.uiLibrary.getAllRecursive());
  load.interpretAllExpressions(library.variableLibrary.getAll());
  load.interpretAllExpressions(library.materials.getAll());
  load.interpretAllExpressions([background, background.imageOptions]);
  placeSkins();

  const attachedId = data.nodeDependencies[data.settings?.orbitSettings?.attachedCameraIdx ?? -1];
  const attached = attachedId && library.getById(attachedId);
  if (attached instanceof Camera) load.options.initCameraForViewControls(attached, ViewCameraType.ATTACHED);
  load.attempt(node, () => readSceneSettings(library, data, dependencies));

  for (const interaction of deserializer.additionalInteractions) {
    library.removeMissingInteractionDependencies(interaction);
    library.interactions.add(interaction);
  }
  library.projectInfo.deserializeSceneNode(node.forkedFromId, node.credits);
}

/** The project's only object, or a new group around all that it has. */
function loadSceneGroup(
  load: GraphLoad,
  node: NodeInfo,
  dependencies: Dependencies,
  panels: UserInterface[],
): Plugin {
  const objects = pickAt<Plugin>(dependencies, node.data.childrenDependencyIndices, Plugin);
  if (objects.length === 1 && panels.length === 0) return objects[0];
  const data = { ...node.data, type: sceneObjects.EMPTY_OBJECT };
  const group = load.loadModelNode({ ...node, data }, dependencies) ?? new EmptyObject();
  for (const panel of ofClass(dependencies, Customizer))
    if (!panel.getObjectListParent()) panel.setObjectListParent(group);
  return group;
}

/** Returns the project's parts. Only its panels and interaction groups go into the library here. */
export function loadProjectNodeAsData(
  load: GraphLoad,
  node: NodeInfo,
  dependencies: Dependencies,
  sigProjectRef: Signal<ProjectFile>,
): SceneLoadedData {
  const data: ProjectData = node.data;
  for (const file of (node.zintaraSettings && node.files) || []) {
    if (VIEWER_IMAGES.has(file.purpose)) sigProjectRef.emit(file);
  }
  const panels = claimCustomizers(load, data, dependencies);
  const sceneGroup = loadSceneGroup(load, node, dependencies, panels);
  const fields = ITEM_FIELD_LIST.map(([kind, field]) => [
    field,
    ofClass<StoredItem>(dependencies, ITEM_KINDS[kind].Class),
  ]);
  const stored: LoadedItems = Object.fromEntries(fields);
  const items = {
    ...stored,
    interactions: [...stored.interactions, ...load.deserializer.additionalInteractions],
    variables: [...ofClass(dependencies, Variable), ...load.loadUnresolvedVariables()],
    dataSets: ofClass(dependencies, DataSet),
  };
  load.syncUserInterfaces([], panels, null);
  const placeSkins = load.loadReferences();
  installCreatedEventVariables(load);
  load.library.bindAllUIsToTracker();

  const loaded = { sceneGroup, expressions: load.adoptFormulas(), placeSkins, ...items };
  if (load.options.importType === QeltImportType.WITHOUT_SCENE_SETTINGS) return loaded;
  const groundPlane = data.settings?.groundPlaneSettings;
  return {
    ...loaded,
    effects: readEffects(data),
    groundPlane:
      groundPlane && readSwitch(groundPlane.enabled, false)
        ? readGroundPlane(groundPlane, dependencies)
        : null,
  };
}

/** The library renames a variable or data set whose name is taken; the project's expressions follow. */
function addNamedValues(library: SceneLibrary, { variables, dataSets, expressions }: SceneLoadedData): void {
  const storedNames = [...variables, ...dataSets].map((item) => [item.getName(), item] as const);
  for (const variable of variables) library.variableLibrary.add(variable);
  for (const dataSet of dataSets) library.dataSetLibrary.add(dataSet);
  const changed = storedNames.filter(([storedName, item]) => item.getName() !== storedName);
  renameIdentifiers(expressions, new Map(changed.map(([storedName, item]) => [storedName, item.getName()])));
}

/** Adds returned parts to the library, except the scene's settings. */
export function addSceneLoadedData(library: SceneLibrary, data: SceneLoadedData): void {
  addNamedValues(library, data);
  library.add(data.sceneGroup, null);
  for (const expression of data.expressions) expression.interpret();
  data.placeSkins();
  for (const [kind, field] of ITEM_FIELD_LIST) {
    const collection = ITEM_KINDS[kind].getCollection(library);
    for (const item of data[field]) collection.add(item as never);
  }
}
