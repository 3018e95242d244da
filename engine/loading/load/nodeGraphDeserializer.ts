/*
 * Builds the objects of one load in two passes. In the first, the caller hands over a node
 * together with its already resolved dependencies, and the result is recorded under the node's id.
 * In the second, `loadReferences` connects objects that may point at each other in any order,
 * which is why it has to wait until the first pass is through. A snapshot of the library, taken on
 * construction, decides what is reused: flat items are taken as they are, scene objects and
 * interface elements are read into again, and materials are read anew and copied over the old
 * ones.
 */
import type { NodeData, NodeInfo } from "../../api/records/nodeInfo";
import { NodeType } from "../../api/records/nodeType";
import { sceneObjects } from "../../core/model/sceneObjects";
import { getUuidV4String } from "../../core/uuid";
import { Interaction } from "../../interactions/model/interaction";
import { InteractionAction } from "../../interactions/model/interactionAction";
import { InteractionTrigger } from "../../interactions/model/interactionTrigger";
import {
  InteractionLinkActionType,
  InteractionObjectType,
  InteractionTriggerType,
} from "../../interactions/model/interactionTypes";
import { ITEM_KIND_NAMES, ITEM_KINDS, type ItemKind } from "../../library/itemKinds";
import type { SceneLibrary } from "../../library/sceneLibrary";
import type { BGOptions } from "../../materials/environment/bgOptions";
import { MaterialInterface } from "../../materials/materialInterface";
import { SVGObject } from "../../objects/svg/svgObject";
import { Camera } from "../../scene/cameras/camera";
import { BufferObject } from "../../scene/meshes/bufferObject";
import { Plugin } from "../../scene/plugin/plugin";
import { EnvironmentSerializer } from "../../serialization/assets/environmentSerializer";
import { DataDeserializerHelper, getPrimitive } from "../../serialization/data/dataDeserializerHelper";
import type { GeometryRecord } from "../../serialization/geometry/geometryRecord";
import { GeometryStreams } from "../../serialization/geometry/geometryStreams";
import { EventVariableRegistry } from "../../serialization/interactions/eventVariableRegistry";
import type { Dependencies } from "../../serialization/nodeRecord";
import { ExtinctSceneObjects } from "../../serialization/nodeSerializerMap";
import { CameraSerializer } from "../../serialization/objects/cameraSerializer";
import { SVGImagePlaneSerializer } from "../../serialization/objects/svgImagePlaneSerializer";
import type { Serializer } from "../../serialization/serializer";
import { UserInterface } from "../../ui/model/userInterface";
import { INTERACTION_SERIALIZERS, type ItemSource, NODE_KINDS } from "../nodeKinds";
import type { SerializerMap } from "../reportHooks";
import type { StoredItem } from "../storedItem";
import type { PreloadedProjectData } from "./preloadedProjectData";

/**
 * Also accepts abstract classes, since it is used for `instanceof` and for inferring the item
 * type, not for making instances.
 */
type Class<T> = abstract new (...args: never[]) => T;

/** What the loader itself reads of an object's stored settings. */
type StoredSettings = { settingsId?: string; isSubdivided?: boolean; form?: string } | null | undefined;

/**
 * If two items share an id, the later one wins, as `Map` overwrites.
 */
const byId = <Item extends StoredItem>(items: readonly Item[]) =>
  new Map(items.map((item) => [item.databaseId, item]));

function extractGeometries(objects: readonly Plugin[]) {
  return objects.flatMap((object) => (object instanceof BufferObject ? [object.getGeometry()] : []));
}

function extractSVGShapes(objects: readonly Plugin[]) {
  // For an object that is no drawing, or one without data, the expression is falsy and becomes an
  // empty array, which `flatMap` drops.
  const drawings = objects.flatMap((object) => (object instanceof SVGObject && object.settings.data) || []);
  return new Map(drawings.map((shapes) => [shapes.id, shapes]));
}

/** Older widgets stored a link to open; now an interaction does that. */
function createOpenLinkInteraction(element: UserInterface, link: string, appendParams: boolean): Interaction {
  const trigger = new InteractionTrigger(InteractionTriggerType.ON_CLICK, {
    type: InteractionObjectType.UI,
    data: element,
  });
  const action = new InteractionAction(InteractionLinkActionType.OPEN_LINK, {
    type: InteractionObjectType.VOID,
  });
  // Spreading first keeps whatever the action put into its additional data by itself; the three
  // link fields then override it.
  action.additionalData = { ...action.additionalData, currentProject: false, link, appendParams };
  return new Interaction(`${element.getName()} Open link`, { triggers: [trigger], actions: [action] });
}

/**
 * Turns the nodes of one load into objects. What the library already has under a node's id is reused, so loading a
 * project into a scene that holds parts of it updates them.
 */
export class NodeGraphDeserializer {
  /** Interactions made from the settings of older widgets. */
  readonly additionalInteractions: Interaction[] = [];
  /**
   * What this load made or reused, by node id. An entry appears once its node has been read
   * successfully, so a missing one means that the node was not reached, gave nothing or threw.
   */
  readonly loaded = new Map<string, StoredItem>();
  /**
   * The arrow function looks up `this.library` when a name is asked for. Reading it directly in
   * this initializer could come too early, because class fields may be set up before the
   * constructor's parameter properties.
   */
  readonly eventVariables = new EventVariableRegistry((name) =>
    this.library.variableLibrary.getNextAvailableName(name),
  );
  /**
   * Filled once in the constructor and not updated afterwards, so items added to the library
   * during the load are not found here.
   */
  private readonly existing = new Map<string, StoredItem>();
  /**
   * Keyed by object type and settings id; see `getSettings`.
   */
  private readonly sharedSettings = new Map<string, Plugin["settings"]>();
  private readonly geometryStreams: GeometryStreams;
  private readonly helper: DataDeserializerHelper;

  constructor(
    private readonly serializers: SerializerMap,
    readonly data: PreloadedProjectData,
    private readonly library: SceneLibrary,
  ) {
    const objects = library.getAllRecursive();
    const uv1Data = library.uv1Library.getAll();
    const items = ITEM_KIND_NAMES.flatMap((kind): StoredItem[] =>
      ITEM_KINDS[kind].getCollection(library).getAll(),
    );
    // Reversed because the last `set` for an id wins: the entry that came first in the list is
    // written last and stays. On a shared id, scene objects thus win over interface elements, and
    // those over flat items.
    for (const item of [...objects, ...library.uiLibrary.getAllRecursive(), ...items].reverse())
      this.existing.set(item.databaseId, item);

    // Has to exist before the helper, which receives this same instance. That way the geometry
    // readers find the data that `inflateGeometries` started on.
    this.geometryStreams = new GeometryStreams(data.storedSize);
    this.helper = new DataDeserializerHelper({
      existingGeometries: extractGeometries(objects),
      existingFonts: library.fonts.getFonts(),
      existingSounds: byId(library.soundLibrary.getAll()),
      existingTextures: byId(library.textures.getAll()),
      existingSVGShapes: extractSVGShapes(objects),
      existingGeometryUV1: new Map(
        uv1Data.flatMap((data) => {
          // Entries without UVs are left out of the map. The key is the geometry's instance id,
          // not the database id of the library item.
          const uvs = data.getUVs();
          return uvs ? [[data.getGeometryInstanceId(), uvs]] : [];
        }),
      ),
      geometryStreams: this.geometryStreams,
      // Called while a widget is being deserialized. The interaction is just collected here and
      // not added to the library, so the caller has to pick it up from `additionalInteractions`.
      createdInteractionCb: (element, link, appendParams) => {
        this.additionalInteractions.push(createOpenLinkInteraction(element, link, appendParams));
      },
    });
  }

  /** Begins to inflate the large geometries of the load, beside the page. */
  inflateGeometries(signal?: AbortSignal): void {
    // Keyed by the buffer itself, so a binary shared by several nodes is listed once, with the
    // record of the last of them.
    const records = new Map<ArrayBuffer, GeometryRecord>();
    for (const { data } of this.data.getAllNodes()) {
      const record = getPrimitive(data as never)?.geometry;
      // A node without geometry falls back to index -1, which reads undefined from the list; the
      // check for `record` below then skips it.
      const stored = this.data.getBinary(data.binaryDependencies[record?.binNodeDependencyIdx ?? -1]);
      if (record && stored) records.set(stored, record);
    }
    this.geometryStreams.inflateAhead(records, signal);
  }

  /** Resolves when the node can be read without inflating much. */
  async whenInflated({ binaryDependencies }: NodeData): Promise<void> {
    for (const name of binaryDependencies) {
      const stored = this.data.getBinary(name);
      const inflating = stored && this.geometryStreams.whenInflated(stored);
      // Waiting one after the other costs little, since the inflating was started beforehand and
      // goes on meanwhile. Binaries with nothing to wait for are passed over without giving up the
      // turn.
      if (inflating) await inflating;
    }
  }

  /** What the library held under this id when the load began. */
  getExisting(id: string): StoredItem | undefined {
    return this.existing.get(id);
  }

  /**
   * Also true for something the scene held before the load, even if its node has not been read in
   * this one.
   */
  isResolved(id: string): boolean {
    return this.loaded.has(id) || this.existing.has(id);
  }

  /** An item that the scene already has is not read again. */
  deserializeItem(kind: ItemKind, node: NodeInfo, dependencies: Dependencies): StoredItem | null {
    // An item of another class under the same id does not count as existing, and the node is then
    // read. A reused item is still recorded, so that the reference pass and later nodes find it in
    // `loaded`.
    const existing = this.findExisting<StoredItem>(node, ITEM_KINDS[kind].Class);
    return this.remember(
      node,
      existing ?? NODE_KINDS[kind].read(this.getSource(node, dependencies), this.library),
    );
  }

  /** Reads a scene object without its children. */
  deserializeLo(node: NodeInfo, dependencies: Dependencies): Plugin | null {
    const { type } = node.data;
    const stored = node.data.settings as StoredSettings;
    // The retired type is redirected before anything is looked up. The call comes back here for
    // the mesh, but with the type changed to a buffer object, so it does not branch off a second
    // time.
    if (type === ExtinctSceneObjects.LINE_OBJECT && stored?.isSubdivided)
      return this.deserializeSubdivided(node, dependencies);

    // An object from the scene keeps its identity and gets the stored values read into it. Its own
    // type then picks the serializer, ahead of the type in the node, because the serializer has to
    // suit the object it writes to.
    let object = this.findExisting<Plugin>(node, Plugin);
    const isImage = type === sceneObjects.SVG_OBJECT && stored?.form === "Image";
    const serializer: Serializer | null = isImage
      ? new SVGImagePlaneSerializer()
      : this.getSerializer(object?.getType() ?? type);
    if (!serializer) return null;
    // The right side runs just when no object was found, so a reused object neither creates
    // settings nor registers any as shared.
    object ??= this.makeObject(serializer, node, this.getSettings(serializer, type, stored?.settingsId));
    serializer.deserialize(
      node.data as never,
      object,
      this.loadBinDependencies(node.data),
      dependencies,
      this.helper,
    );
    // Recorded after deserializing, so an object whose reading threw does not stay behind half
    // filled in `loaded`.
    return this.remember(node, object);
  }

  /** Reads a user-interface element without its children. */
  deserializeUserInterface(node: NodeInfo, dependencies: Dependencies): UserInterface | null {
    const existing = this.findExisting<UserInterface>(node, UserInterface);
    const serializer = this.getSerializer(existing?.getType() ?? node.data.type);
    if (!serializer) return null;
    const element =
      existing ??
      serializer.makeInstance(node.id, serializer.makeSettingsInstance(), node.data.instanceId ?? null);
    // Checked before the data is read in. An unknown type gives null above, but a serializer that
    // makes the wrong sort of object is an error in the registration and stops the call.
    if (!(element instanceof UserInterface))
      throw new Error(`${node.data.type} is not a user-interface element`);
    serializer.deserialize(
      node.data as never,
      element,
      this.loadBinDependencies(node.data),
      dependencies,
      this.helper,
    );
    return this.remember(node, element);
  }

  deserializeMaterial(
    node: NodeInfo,
    dependencies: Dependencies,
    libraryItem: boolean,
  ): MaterialInterface | null {
    // Unlike a flat item, a material is read even if the scene has it, so that stored changes
    // arrive.
    const material = NODE_KINDS.Material.read(this.getSource(node, dependencies), this.library);
    if (!material) return null;
    // Only ever raises the flag; with `libraryItem` false, the value the reader set is left alone.
    if (libraryItem) material.libraryItem = true;
    const existing = this.findExisting<MaterialInterface>(node, MaterialInterface);
    // The old instance receives the values and remains the one in use, so objects that already
    // hold it need not be reassigned. The freshly read material is then dropped.
    existing?.copy(material);
    return this.remember(node, existing ?? material);
  }

  deserializeAndInstallEnv(
    node: NodeInfo,
    dependencies: Dependencies,
    background: BGOptions,
    libraryItem: boolean,
  ): void {
    // The result goes into `background` rather than into `loaded`, so `isResolved` does not become
    // true through this call.
    const source = { ...this.getSource(node, dependencies), thumbnails: node.thumbnails, libraryItem };
    new EnvironmentSerializer().deserialize(source, background);
    // The next save then updates this node instead of adding another.
    background.hdrOptions.databaseId = node.id;
  }

  /** The camera through which the project was last viewed. It is no part of the scene. */
  deserializeMainCamera(node: NodeInfo): Camera {
    // A new camera each time, neither looked up in the scene nor recorded in `loaded`.
    // `loadReferences` therefore does nothing for its node.
    const camera = new Camera();
    new CameraSerializer().deserialize(node.data as never, camera);
    camera.setDatabaseId(node.id);
    camera.setInstanceId(node.instanceId ?? node.data.instanceId ?? null);
    return camera;
  }

  /** The second pass, for a node whose object this load has made. */
  loadReferences({ id, type, data }: NodeInfo): void {
    const object = this.loaded.get(id);
    // For scene objects and interface elements the serializer follows from the type inside the
    // data; for interactions it follows from the node type itself. Other kinds have no reference
    // pass and fall out at the check below.
    const isRegistered = type === NodeType.MODEL || type === NodeType.USER_INTERFACE;
    const serializer = isRegistered
      ? this.serializers.get(String(data.type))
      : INTERACTION_SERIALIZERS.get(type);
    if (!object || !serializer) return;
    // What this load made goes before what the scene held. An id found in neither becomes null
    // rather than being removed, so positions keep their meaning: for [a, b] with a unknown, the
    // serializer gets [null, b].
    const references = data.referenceDependencies.map(
      (id) => this.loaded.get(id) ?? this.existing.get(id) ?? null,
    );
    serializer.loadReferences(data as never, object as never, references, this.helper);
  }

  private loadBinDependencies(data: NodeData): (ArrayBuffer | undefined)[] {
    // Keeps the length and order of the stored list, with undefined where a binary was not loaded.
    return data.binaryDependencies.map((name) => this.data.getBinary(name));
  }

  private getSource({ id, type, keywords, data }: NodeInfo, nodeDependencies: Dependencies): ItemSource {
    return {
      id,
      type,
      keywords,
      node: data as never,
      binaryDependencies: this.loadBinDependencies(data),
      nodeDependencies,
      dataDeserializerHelper: this.helper,
      eventVariables: this.eventVariables,
      instanceId: data.instanceId ?? null,
    };
  }

  private findExisting<Item>({ id }: NodeInfo, Class: Class<Item>): Item | undefined {
    // The class check guards against an id that belongs to a different sort of item; such a node
    // is treated as new.
    const item = this.existing.get(id);
    return item instanceof Class ? item : undefined;
  }

  private remember<Item extends StoredItem>({ id }: NodeInfo, item: Item | null | undefined): Item | null {
    // An empty result leaves no entry, so it cannot hide an existing item of the same id from
    // `loadReferences`.
    if (item) this.loaded.set(id, item);
    return item ?? null;
  }

  private getSerializer(type: unknown): Serializer | null {
    const serializer = this.serializers.get(String(type));
    // Logged instead of thrown: the caller gets null and can carry on without this one object.
    if (!serializer) console.error(`No serializer specified for: ${type}`);
    return serializer ?? null;
  }

  /** Objects of one type that store the same settings id share one settings object. */
  private getSettings(
    serializer: Serializer,
    type: unknown,
    settingsId: string | undefined,
  ): Plugin["settings"] {
    const key = `${type} ${settingsId}`;
    const settings =
      this.sharedSettings.get(key) ?? (serializer.makeSettingsInstance(settingsId) as Plugin["settings"]);
    // Objects without a settings id are not stored, so each gets settings of its own. Two cubes
    // that both name "s1" share one object, while a sphere naming "s1" gets another, as the type
    // is part of the key.
    if (settingsId) this.sharedSettings.set(key, settings);
    return settings;
  }

  private makeObject(serializer: Serializer, node: NodeInfo, settings: Plugin["settings"]): Plugin {
    const object = serializer.makeInstance(node.id, settings, node.instanceId ?? null);
    if (!(object instanceof Plugin)) throw new Error(`${node.data.type} is not a scene object`);
    // Origin and credits are set here, when an object is made; an object reused from the scene
    // does not pass through this method and keeps its own.
    object.setForkedFromId(node.forkedFromId ?? null);
    object.setCredits(node.credits);
    return object;
  }

  /** A retired line object that was subdivided becomes a subdivision surface around a mesh. */
  private deserializeSubdivided(node: NodeInfo, dependencies: Dependencies): Plugin | null {
    const serializer = this.getSerializer(sceneObjects.SUBDIVISION_SURFACE);
    if (!serializer) return null;
    // The surface takes over the node's id, so whatever refers to the old line object now reaches
    // the surface.
    const surface = this.makeObject(serializer, node, null);
    const data = { ...node.data, type: sceneObjects.BUFFER_OBJECT };
    // The mesh gets a fresh id; with the node's own it would be recorded in the surface's place or
    // match an object already in the scene. Node and data are copied, so the stored node keeps its
    // retired type.
    const mesh = this.deserializeLo({ ...node, id: getUuidV4String(), data }, dependencies);
    // Without a mesh the surface is given up too, and nothing is recorded under the node's id.
    if (!mesh) return null;
    surface.setChild(mesh);
    return this.remember(node, surface);
  }
}
