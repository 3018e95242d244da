/*
 * Calls a recorded operation with a receiver and arguments drawn from a scene library by a seeded
 * random generator. runAtRandom builds an ArgumentPicker, which settles the receiver first and
 * then asks one rule of PICKS for each parameter, in the order of declaration. Rules get the
 * picker itself, so they can read the receiver and the arguments chosen before them, and the
 * record they fill becomes the argument list. An empty pool ends the attempt with NothingToPick,
 * while a parameter without a rule is a plain Error. Some rules also change the scene while
 * picking.
 */
import { Euler, Quaternion, Vector3 } from "../../../core/math";
import type { MersenneTwister } from "../../../core/math/mersenneTwister";
import type { LibraryBase, Named } from "../../../core/model/libraryBase";
import { QeltEvent } from "../../../core/model/qeltEvent";
import { sceneObjects } from "../../../core/model/sceneObjects";
import type { UndoRedo } from "../../../core/undoRedo";
import { DataSet } from "../../../expressions/dataSet";
import { Variable } from "../../../expressions/variable";
import { UV_TYPE } from "../../../geometry/geometry";
import { StructuredGeometryCopyMaps } from "../../../geometry/polygonMesh/copyMaps";
import type { Edge } from "../../../geometry/polygonMesh/edge";
import type { Face } from "../../../geometry/polygonMesh/face";
import { StructuredGeometry } from "../../../geometry/polygonMesh/structuredGeometry";
import { TextureGeometry } from "../../../geometry/polygonMesh/textureGeometry";
import { Vertex } from "../../../geometry/polygonMesh/vertex";
import { Animation } from "../../../interactions/animation/animation";
import type { Keyframe } from "../../../interactions/animation/keyframe";
import { Interaction } from "../../../interactions/model/interaction";
import { InteractionGroup } from "../../../interactions/model/interactionGroup";
import { TransformationState } from "../../../interactions/transitions/transformationState";
import type { SceneLibrary } from "../../../library/sceneLibrary";
import { makeMaterial, makeMesh, makeTexture } from "../../../loading/testing/everyKind";
import type { PrimitiveSquarePlane } from "../../../objects/primitives/primitiveSquarePlane";
import { Text3D } from "../../../objects/text/text3D";
import { EmptyObject } from "../../../scene/groups/emptyObject";
import { BufferObject } from "../../../scene/meshes/bufferObject";
import type { Plugin } from "../../../scene/plugin/plugin";
import { PluginSelection } from "../../../scene/selection/pluginSelection";
import { Selection } from "../../../scene/selection/selection";
import { Customizer } from "../../../ui/model/widgets/customizer";
import { TextData } from "../../../ui/model/widgets/textData";
import { listProperties, type PlainProperty, pickOtherValue } from "./plainProperties";
import type { RecordedOperation } from "./recordedOperations";

/** The operations that are no edits of their own, with the reason. */
export const LEFT_OUT: Readonly<Record<string, string>> = {
  "SceneLibrary.connectChangesTracker": "connects a listener",
  "SceneLibrary.onLibraryObjectChange": "follows every edit of an object",
  "MaterialSweeper.onMaterialChange": "follows every edit of a material list",
  "TextureLibrary.atomicRemove": "is a step of remove",
  "StructuredGeometry.rebuildFaces": "is a step of collapseTwoVerts",
  "StructuredGeometryTemplate.rebuildFaces": "is a step of collapseTwoVerts",
  "StructuredGeometryTemplate.step": "is how the others record",
  "StructuredGeometryTemplate.addElement": "is how the others record",
  "StructuredGeometryTemplate.removeElement": "is how the others record",
  "StructuredGeometryTemplate.removeFacesOf": "is a step of removeVertex and removeEdge",
  "Animation.addAndBindChannel": "is a step of setKeyframe",
  "StructuredGeometry.addTextureGeometry": "is a step of computeDefaultUvs",
  insertTriangulatedPolygon: "is a step of the tools that fill holes",
  splitVertexOnCornerConnection: "is a step of subdivide",
  preprocess: "is a step of subdivide",
  postprocess: "is a step of subdivide",
};

const { BUFFER_OBJECT, GAUSSIAN_SPLAT, NURBS_OBJECT } = sceneObjects;
/**
 * One of these types anywhere in a subtree makes holdsNoMesh false, which rules its root out for
 * Plugin.init and the bake operations.
 */
const HOLDERS_OF_MESHES: ReadonlySet<string> = new Set([BUFFER_OBJECT, GAUSSIAN_SPLAT, NURBS_OBJECT]);

/** Thrown when the scene has nothing that an operation could be called with. */
export class NothingToPick extends Error {}

/** Picks the receiver and the arguments of a call. Equal seeds pick the same. */
class ArgumentPicker {
  /** The arguments so far, by the names of their parameters. */
  readonly chosen: Record<string, unknown> = {};
  /**
   * Stays undefined for a plain function, which is then called without a this.
   */
  readonly receiver: object | undefined;

  /**
   * Does all the picking. The receiver has to be settled before the loop, because rules such as
   * ownMaterial, keys and startScale read it.
   */
  constructor(
    readonly library: SceneLibrary,
    readonly undoredo: UndoRedo,
    readonly random: MersenneTwister,
    operation: RecordedOperation,
  ) {
    const { receivers, name } = operation;
    // An operation without an entry in RECEIVERS accepts all of its receivers.
    const fits = RECEIVERS[name] ?? (() => true);
    // A function lists no receivers and skips this step. A method whose receivers all fail the
    // filter still reaches one() with an empty list and throws NothingToPick.
    if (receivers.length > 0)
      this.receiver = this.one(receivers.filter((receiver) => fits(receiver as never)));
    for (const parameter of operation.parameters) {
      // The rule for operation and parameter together wins over the one for the bare name: the
      // object of SceneLibrary.add is a new one, while a parameter called object is elsewhere
      // picked from the scene.
      const pick = PICKS[`${name}.${parameter}`] ?? PICKS[parameter];
      if (!pick) throw new Error(`There is no rule to pick "${parameter}" of ${name}`);
      // Null and undefined are stored too, so that each argument keeps its position in the call.
      this.chosen[parameter] = pick(this);
    }
  }

  /**
   * Copies the items into an array, since sets can't be indexed. The index relies on randomUInt(n)
   * staying below n. An empty pool throws before a random number is used.
   */
  one<T>(items: Iterable<T>): T {
    const all = [...items];
    if (all.length === 0) throw new NothingToPick();
    return all[this.random.randomUInt(all.length)];
  }

  /**
   * Draws one to three times from the full pool and drops repeats, so the draws a, b, a give two
   * items. At least one draw is made, so an empty pool throws here as well.
   */
  some<T>(items: Iterable<T>): T[] {
    const all = [...items];
    return [...new Set(Array.from({ length: 1 + this.random.randomUInt(3) }, () => this.one(all)))];
  }

  /**
   * Uses up one random number, so an added or removed call shifts all later picks of the same
   * seed.
   */
  flag(): boolean {
    return this.random.random() < 0.5;
  }

  /**
   * The textures are passed along because a property called texture gets one of them or null, not
   * a value derived from its present one.
   */
  otherValue(property: PlainProperty): unknown {
    return pickOtherValue(property, this.random, this.library.textures.getAll());
  }

  /**
   * Throws NothingToPick when no object of the scene meets the condition.
   */
  object(fits: (object: Plugin) => boolean = () => true): Plugin {
    return this.one(this.library.getAllRecursive().filter(fits));
  }

  /**
   * Whole numbers from -10 to 9 on each axis: a draw of 0 gives -10 and a draw of 19 gives 9.
   */
  vector(): Vector3 {
    return new Vector3(...Array.from({ length: 3 }, () => this.random.randomUInt(20) - 10));
  }

  /**
   * The condition checks both the object's class and its geometry's class, which is what makes the
   * cast below hold.
   */
  polygons(): BufferObject & { geometry: StructuredGeometry } {
    const fits = (object: Plugin) =>
      object instanceof BufferObject && object.geometry instanceof StructuredGeometry;
    return this.object(fits) as BufferObject & { geometry: StructuredGeometry };
  }

  /**
   * The mesh that vertices, edges and faces are taken from: the receiver if it is one, else the
   * geometry argument chosen earlier, else that of a random object. In the last case two calls may
   * return different meshes, so elements that must belong together need one of the first two, or a
   * single call.
   */
  mesh(): StructuredGeometry {
    if (this.receiver instanceof StructuredGeometry) return this.receiver;
    return (this.chosen.geometry as StructuredGeometry | undefined) ?? this.polygons().geometry;
  }
}

/** What an editor has a panel for. */
function getPanelSubjects(library: SceneLibrary): object[] {
  const { materials, variableLibrary, animations, rendererSettings, previewControlsSettings, uiLibrary } =
    library;
  // Entries of the three collections stand singly beside the two settings objects, so a pick is
  // even over the whole list: with 18 other subjects, rendererSettings comes up once in 20 picks
  // on average.
  return [
    ...library.getAllRecursive(),
    ...uiLibrary.getAllRecursive(),
    ...[materials, variableLibrary, animations].flatMap((items) => items.getAll() as object[]),
    rendererSettings,
    previewControlsSettings,
  ];
}

/**
 * A rule runs when the turn of its parameter comes, so it sees the scene as earlier edits and
 * earlier rules have left it.
 */
type Pick<Value = unknown> = (picker: ArgumentPicker) => Value;

/**
 * The second argument is a fixed value, not a rule. The rule runs only if the flag is true, so an
 * empty pool throws in about half of the calls and otherwise goes unnoticed.
 */
const or =
  <Value, Other>(pick: Pick<Value>, other: Other): Pick<Value | Other> =>
  (picker) =>
    picker.flag() ? pick(picker) : other;
/**
 * Looks the collection up anew at each pick, so entries that earlier edits added or removed are
 * taken into account.
 */
const each =
  <Entry>(getLibrary: (library: SceneLibrary) => { getAll(): Entry[] }): Pick<Entry> =>
  (picker) =>
    picker.one(getLibrary(picker.library).getAll());

const flag: Pick = (picker) => picker.flag();
const object: Pick<Plugin> = (picker) => picker.object();
const group: Pick<Plugin> = (picker) => picker.object((one) => one instanceof EmptyObject);
const container: Pick<Plugin> = (picker) => picker.object((one) => one.canHaveChildren());
/**
 * Picks among three factories and then calls the picked one, so the other two make nothing.
 * Cloning needs an object in the scene and throws NothingToPick without one.
 */
const newObject: Pick<Plugin> = (picker) =>
  picker.one([() => new EmptyObject(), () => makeMesh(makeMaterial("New")), () => picker.object().clone()])();
const material = each(({ materials }) => materials);
/**
 * Mixes materials of the library with freshly made ones, for operations that are to be given
 * either.
 */
const anyMaterial: Pick = (picker) => (picker.flag() ? material(picker) : makeMaterial("New"));
/**
 * Needs a Plugin as the receiver. Taking the material from its own list ensures that an operation
 * that removes or reorders names one that is there.
 */
const ownMaterial: Pick = (picker) => picker.one((picker.receiver as Plugin).getMaterialList());
const texture = each(({ textures }) => textures);
const interaction = each(({ interactions }) => interactions);
const animation = each(({ animations }) => animations);
const state = each(({ transformationStates }) => transformationStates);
const event = each(({ qeltEventLibrary }) => qeltEventLibrary);
const variable = each(({ variableLibrary }) => variableLibrary);
const dataSet = each(({ dataSetLibrary }) => dataSetLibrary);
const selection = each(({ pluginSelections }) => pluginSelections);
const panel = each(({ uiLibrary }) => uiLibrary);
const element: Pick = (picker) => picker.one(picker.library.uiLibrary.getAllRecursive());
const widget: Pick = (picker) => picker.one(picker.library.uiLibrary.getAllSubobject());
/**
 * Even odds between the two kinds, however many there are of each. If the drawn kind is empty,
 * this throws though the other may have items.
 */
const objectOrSelection: Pick = (picker) => (picker.flag() ? object(picker) : selection(picker));
const vertex: Pick<Vertex> = (picker) => picker.one(picker.mesh().verticesSet);
const edge: Pick<Edge> = (picker) => picker.one(picker.mesh().edgesSet);
const face: Pick<Face> = (picker) => picker.one(picker.mesh().facesSet);
/**
 * Corners of an existing face, in the order in which the face holds them, and not loose vertices
 * that might form no loop.
 */
const corners: Pick<readonly Vertex[]> = (picker) => face(picker).vertices;
/**
 * Picks from the receiver's own entries, so it is of use only to methods of a library.
 */
const entry: Pick = (picker) => picker.one((picker.receiver as LibraryBase<Named>).getAll());
/**
 * Needs an Animation as the receiver. Its keys lie two maps deep in lists, which are joined into
 * one pool before one to three of them are drawn.
 */
const keys: Pick<Keyframe[]> = (picker) => {
  const paths = [...(picker.receiver as Animation).getKeyframes().values()];
  return picker.some(paths.flatMap((path) => [...path.values()].flat()));
};
const elements: Pick<Selection> = (picker) => {
  const picked = new Selection();
  // Asked for once and kept: a second call could return another mesh, and the faces would then not
  // belong to the selected object.
  const mesh = picker.mesh();
  // Finds an object that shows this very mesh, compared by identity. If no object does,
  // NothingToPick is thrown.
  picked.object = picker.object((one) => one instanceof BufferObject && one.geometry === mesh);
  picked.addFaces(picker.some(mesh.facesSet));
  return picked;
};
/**
 * The receiver decides the kind of entry: the animations get an Animation, and any other receiver
 * gets a TransformationState.
 */
const newEntry: Pick = ({ receiver, library }) =>
  receiver === library.animations ? new Animation("New") : new TransformationState("New");

/** A moved pivot is moved back by the inverse matrix, which rounds the numbers of a mesh. */
const holdsNoMesh = (object: Plugin) =>
  object.findChildAndThis((one) => HOLDERS_OF_MESHES.has(one.getType())) === null;

/** The operations that only some of their class's objects have a use for. */
const RECEIVERS: Readonly<Record<string, (receiver: never) => boolean>> = {
  "Plugin.init": holdsNoMesh,
  // Texts with linked settings share the matrix that it changes.
  "Plugin.bakeScale": (object: Plugin) => holdsNoMesh(object) && !(object instanceof Text3D),
  "Plugin.bakePosition": holdsNoMesh,
  "Plugin.bakeOrientation": holdsNoMesh,
  "Plugin.setActiveMaterial": (object: Plugin) => object.canHaveMaterial(),
  "Plugin.replaceMaterialInList": (object: Plugin) => object.canHaveMaterial(),
  "Plugin.addMaterialToList": (object: Plugin) => object.canHaveMaterial(),
  "Plugin.removeMaterialFromList": (object: Plugin) => object.getMaterialList().length > 1,
  "Plugin.reorderMaterialList": (object: Plugin) => object.getMaterialList().length > 1,
};

/** How the value of a parameter is picked, by its name alone or with that of the operation. */
const PICKS: Readonly<Record<string, Pick>> = {
  // Both spellings are needed, as parameter names are read from the source of the method with a
  // leading underscore kept.
  undoredo: ({ undoredo }) => undoredo,
  _undoredo: ({ undoredo }) => undoredo,

  // Objects
  object,
  "SceneLibrary.add.object": newObject,
  "EditorOperations.addPlugin.object": (picker) => (picker.flag() ? new EmptyObject() : makeMesh()),
  "EditorOperations.splitObject.object": (picker) => picker.object((one) => one instanceof BufferObject),
  "UserInterface.setReferenceObject.object": object,
  // An array, where SelectionLibrary.removePluginsFromAll has a rule of its own that makes a Set
  // under the same parameter name.
  objects: (picker) => picker.some(picker.library.getAllRecursive()),
  plugin: object,
  oldPlugin: object,
  newPlugin: object,
  oldObject: object,
  newObject: object,
  "SceneLibrary.replace.newObject": newObject,
  onObject: or(object, null),
  replacement: or(object, null),
  item: objectOrSelection,
  oldTarget: objectOrSelection,
  newTarget: or(objectOrSelection, null),
  // The object is picked before the choice is made, so an empty scene throws even if "World" would
  // have been drawn.
  target: (picker) => picker.one(["Object", "World", object(picker)]),
  bone: (picker) => picker.one(picker.library.getAllReferencedBones()),
  group: or(group, null),
  parent: or(container, null),
  // Cloners would multiply what is pasted again and again.
  "paste.parent": or((picker) => picker.object((one) => one instanceof EmptyObject && !one.parent), null),
  // Holds wherever no rule names the operation too. The replace rules take the item being replaced
  // instead, which requires that oldObject or oldUi is declared before next.
  next: () => null,
  "SceneLibrary.move.next": or(object, null),
  "SceneLibrary.replace.next": ({ chosen }) => chosen.oldObject,
  before: () => null,
  keepName: flag,
  keepWorldTransform: flag,
  respectVisibility: flag,
  value: or(flag, undefined),
  "EditorOperations.toggleObjectsViewType.value": () => undefined,
  unlinkAllChildren: flag,
  // Undefined lets a default that the parameter declares take effect, which null would not.
  unlinkChildren: () => undefined,
  "EditorOperations.unlink.options": () => ({ geometry: true, material: {}, settings: {} }),
  projectStates: ({ library }) => library.getSceneState(),
  scene: ({ library }) => library,

  // What panels change
  property: (picker) => picker.one(listProperties(picker.one(getPanelSubjects(picker.library)))),
  // Requires that property is declared before newValue, as in changeProperty. A number 2 becomes
  // 0, 1 or 3, so the edit does change something.
  newValue: (picker) => picker.otherValue(picker.chosen.property as PlainProperty),
  // Objects without settings are passed over, because the settings rule reads those of the chosen
  // holder.
  holder: (picker) => picker.object((one) => one.getSettings() !== null),
  // Depends on the holder chosen just before. One property gets another value here, ahead of the
  // call, and the operation receives the changed settings.
  settings: (picker) => {
    const settings = (picker.chosen.holder as Plugin).getSettings() as object;
    const property = picker.one(listProperties(settings));
    // Written to the property's own owner, which may be a part nested in the settings and not the
    // settings object itself.
    Reflect.set(property.owner, property.key, picker.otherValue(property));
    return settings;
  },
  // The in operator also finds inherited methods, so subjects without a setName, whatever their
  // class, are dropped.
  named: (picker) => picker.one(getPanelSubjects(picker.library).filter((one) => "setName" in one)),
  // Gives "Item 0" to "Item 98". Names can repeat, so an operation may meet two items of the same
  // name.
  name: ({ random }) => `Item ${random.randomUInt(99)}`,

  // Transforms. A drag has moved the object when its end is recorded.
  startPosition: ({ receiver }) => (receiver as Plugin).getPositionExpression(),
  // The start values describe the receiver at the moment of picking, so they have to be read
  // before the rule for undoredo below moves it.
  startOrientation: ({ receiver }) => (receiver as Plugin).getQuaternion(),
  startOrientationEuler: ({ receiver }) => (receiver as Plugin).getEulerExpression(),
  startScale: ({ receiver }) => (receiver as Plugin).getScaleExpression(),
  "Plugin.onObjectTransformEnd.undoredo": (picker) => {
    // Picking the recorder stands in for the drag. That works only while undoredo is declared
    // after the start values, since the rules run in the order of the parameters.
    const dragged = picker.receiver as Plugin;
    dragged.setPosition(picker.vector());
    // The quaternion is made from the same angles as the Euler passed with it, so the two agree on
    // one rotation.
    dragged.setOrientation(new Quaternion().setFromEuler(new Euler(4, 0, 1)), new Euler(4, 0, 1));
    return picker.undoredo;
  },
  newPos: or((picker) => picker.vector(), null),
  newOrientation: or(() => new Quaternion().setFromEuler(new Euler(1, 2, 3)), null),
  pivotPreset: (picker) => picker.one(["top", "center", "bottom"]),

  // Materials and textures
  material,
  "EditorOperations.setActiveMaterial.material": anyMaterial,
  "Plugin.removeMaterialFromList.material": ownMaterial,
  "MaterialLibrary.add.material": () => makeMaterial("New"),
  newMaterial: material,
  "EditorOperations.replaceMaterial.newMaterial": anyMaterial,
  oldMaterial: material,
  materialToChange: ownMaterial,
  materialToInsertBefore: or(ownMaterial, null),
  insertBefore: or(material, null),
  materialId: () => undefined,
  keepOnlyActiveMaterial: flag,
  listAction: (picker) => picker.one(["insert", "replace", "temporal"]),
  isCopy: flag,
  active: flag,
  // This name and textures stand for the whole library, unlike objects, elements and vertices,
  // which are lists of picks.
  materials: ({ library }) => library.materials,
  texture,
  "TextureLibrary.add.texture": () => makeTexture("new"),
  id: (picker) => texture(picker).databaseId,
  oldTexture: texture,
  newTexture: texture,
  textures: ({ library }) => library.textures,

  // The other items
  entry,
  "OrderedLibrary.add.entry": newEntry,
  interaction,
  "InteractionCollection.add.interaction": () => new Interaction("New"),
  removed: interaction,
  "InteractionCollection.move.group": () => null,
  "InteractionCollection.addGroup.group": () => new InteractionGroup("New"),
  "InteractionCollection.removeGroup.group": (picker) =>
    picker.one(picker.library.interactions.getAllGroups()),
  animation,
  oldAnimation: animation,
  newAnimation: animation,
  state,
  oldState: state,
  newState: state,
  event,
  "EventLibrary.add.event": () => new QeltEvent("new"),
  variable,
  "VariableLibrary.add.variable": () => new Variable({ name: "late", input: "3" }),
  "VariableLibrary.move.before": or(variable, null),
  dataSet,
  "DataSetLibrary.add.dataSet": () => new DataSet([["1"]], 1, "new"),
  selection,
  "SceneLibrary.setSsrSelection.selection": or(objectOrSelection, null),
  "SelectionLibrary.removePluginsFromAll.objects": (picker) =>
    new Set(picker.some(picker.library.getAllRecursive())),
  "SelectionLibrary.add.selection": (picker) => new PluginSelection("New", null, [picker.object()]),
  sound: each(({ soundLibrary }) => soundLibrary),

  // The user interface
  element,
  "UserInterfaceLibrary.add.element": () => new TextData(),
  "UserInterfaceLibrary.add.parent": panel,
  "UserInterfaceLibrary.move.element": widget,
  "UserInterfaceLibrary.move.parent": panel,
  "UserInterfaceLibrary.replace.parent": () => null,
  "UserInterfaceLibrary.replace.next": ({ chosen }) => chosen.oldUi,
  oldUi: panel,
  newUi: () => new Customizer(),
  ui: element,
  oldUI: element,
  newUI: element,
  elements: (picker) => picker.some(picker.library.uiLibrary.getAllRecursive()),
  customizer: panel,

  // Keys
  edit: (picker) => ({
    plugin: picker.object(),
    path: picker.one(["position_x", "scale_z"]),
    time: picker.random.randomUInt(4),
    value: picker.random.randomUInt(9),
  }),
  // The keys are drawn once, outside the returned function. It therefore gives the same answer for
  // a key however often it is called, and uses no random numbers while the operation runs.
  predicate: (picker) => {
    const deleted = keys(picker);
    return (key: Keyframe) => deleted.includes(key);
  },
  ids: (picker) => new Set(keys(picker).map(({ uuid }) => uuid)),
  movedKeys: keys,
  // Drawn separately from a parameter called animation, so the keys may come from the same
  // animation or from another.
  keyframes: (picker) => animation(picker).getKeyframes(),

  // Meshes
  geometry: (picker) => picker.polygons().geometry,
  vertex,
  start: vertex,
  end: vertex,
  vert1: vertex,
  // Needs vert1 to be chosen first, and takes one of its neighbours so that the two vertices are
  // connected. A vertex without neighbours throws NothingToPick.
  vert2: (picker) => picker.one((picker.chosen.vert1 as Vertex).getNeighbours()),
  newPosition: or((picker) => picker.vector(), null),
  oldToNewFaces: () => null,
  "StructuredGeometryTemplate.addVertex.vertex": (picker) => new Vertex(...picker.vector().toArray()),
  edge,
  "StructuredGeometryTemplate.addEdge.edge": edge,
  param: () => 0.25,
  face,
  sgFace: face,
  // The counterpart of the chosen sgFace in the first UV set, so sgFace has to be declared first.
  tgFace: (picker) => (picker.chosen.sgFace as Face).getAssociatedFace(UV_TYPE.TEXCOORD0),
  faces: (picker) => new Set(picker.some(picker.mesh().facesSet)),
  // A copy of the set, so that edges which the operation adds or removes don't alter the list it
  // was given.
  validEdges: (picker) => new Set(picker.mesh().edgesSet),
  vertices: (picker) => picker.some(picker.mesh().verticesSet),
  "StructuredGeometryTemplate.addFaceFromVertices.vertices": corners,
  "{ vertices, normals, uvs }": (picker) => ({ vertices: corners(picker), normals: null, uvs: new Map() }),
  normals: () => null,
  testIfFaceAlreadyExists: () => true,
  // Handed over as the mesh returns it, without the copy that validEdges makes.
  candidates: (picker) => picker.mesh().verticesSet,
  retainLastPosition: flag,
  doNotConnectSet: () => null,
  // Consecutive corners of one face: all of a triangle, or the first three of a quad.
  path: (picker) => corners(picker).slice(0, 3),
  "sliceByPlane.options": () => ({ origin: new Vector3(0, 0, 0), normal: new Vector3(1, 0, 0) }),
  "subdivide.options": () => undefined,
  originalEdgeIndexMap: () => null,
  // An array with a single pair, despite the name of the parameter.
  vertexToPositionMap: (picker) => [{ vertex: vertex(picker), position: picker.vector() }],
  recomputeNormals: flag,
  type: () => UV_TYPE.TEXCOORD0,
  uvType: () => UV_TYPE.TEXCOORD1,
  textureGeometry: () => new TextureGeometry(),
  // Drawn without regard to the geometry being edited, so it can turn out to be the same mesh.
  additionalGeometry: (picker) => picker.polygons().geometry,
  clonedMap: (picker) => new StructuredGeometryCopyMaps(picker.polygons().geometry),
  copyMap: (picker) => new StructuredGeometryCopyMaps(picker.polygons().geometry).elements,
  ...Object.fromEntries(
    [
      "removeSelection",
      "duplicateSelection",
      "cloneSelection",
      "extrudeFacesUngrouped",
      "triangulateSelectionIfSimpleLoop",
    ].map((name) => [`${name}.selection`, elements]),
  ),

  // Decals
  snapped: () => null,
  startDecal: ({ receiver }) => (receiver as PrimitiveSquarePlane).decal,
};

/** Calls an operation with picked arguments. */
export function runAtRandom(
  operation: RecordedOperation,
  { library, history }: { library: SceneLibrary; history: UndoRedo },
  random: MersenneTwister,
): unknown {
  // History is what the rules hand out as undoredo. NothingToPick passes through to the caller,
  // and by then a rule may already have changed the scene.
  const { receiver, chosen } = new ArgumentPicker(library, history, random, operation);
  // Object.values keeps the order in which the names were added, which is that of the parameters.
  // A destructured parameter such as "{ vertices, normals, uvs }" counts as one name and so yields
  // one argument.
  return operation.run.apply(receiver, Object.values(chosen));
}
