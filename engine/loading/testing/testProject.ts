/*
 * Gives tests a complete project without a viewer: a library, whose changes are tracked, plus a
 * loader and a saver that work on it. An archive comes in through `load` or `import`, and `pack`
 * saves the scene and turns the payload back into an archive. Whatever goes wrong on the way is
 * collected in one list instead of being shown. Cameras that the loader sets are kept here and go
 * into the next save request.
 */
import type { NodeInfo } from "../../api/records/nodeInfo";
import { ViewCameraType } from "../../core/enums";
import type { BinaryData } from "../../core/files/binary";
import type { UndoRedo } from "../../core/undoRedo";
import { SceneLibrary } from "../../library/sceneLibrary";
import { Camera } from "../../scene/cameras/camera";
import type { Plugin } from "../../scene/plugin/plugin";
import { FileStatisticsTracker } from "../../serialization/data/fileStatisticsTracker";
import { NodeSerializerMap } from "../../serialization/nodeSerializerMap";
import { packProjectArchive } from "../archive/packProjectArchive";
import { UUIDProcessing } from "../archive/processProjectUUIDs";
import { readProjectArchive } from "../archive/readProjectArchive";
import { QeltImportType } from "../load/importType";
import type { SceneLoadedData } from "../load/projectNodeLoader";
import { ProjectLoader } from "../projectLoader";
import type { ProjectPayload } from "../projectPayload";
import { ProjectSaver, type SaveRequest } from "../projectSaver";
import { DefaultChangesTracker } from "../tracking/defaultChangesTracker";
import { EmptySaveAllSpec } from "../tracking/saveSpec";

/** A scene library with its loader, saver and change tracker, wired as in a viewer. */
export class TestProject {
  readonly library = new SceneLibrary();
  readonly changes = new DefaultChangesTracker();
  readonly loader: ProjectLoader;
  readonly saver: ProjectSaver;
  /** Error reports, import warnings and save errors, in order. */
  readonly problems: { message: string; data?: unknown }[] = [];
  camera = new Camera();
  attachedCamera: Camera | null = null;
  /**
   * The loader calls this through a closure, so a test may assign another function even after
   * construction.
   */
  fetchDefaultEnv = async (): Promise<NodeInfo | null> => null;

  /** @param undoredo takes what the scene's own upkeep does, as a viewer's option of this name */
  constructor(readonly undoredo?: UndoRedo) {
    const { library, problems } = this;
    // The loader and the saver share one serializer map.
    const { map } = new NodeSerializerMap();
    const setCamera = (camera: Camera, type: ViewCameraType) => {
      // Any type other than the default lands in `attachedCamera`.
      this[type === ViewCameraType.DEFAULT ? "camera" : "attachedCamera"] = camera;
    };
    this.loader = new ProjectLoader(library, setCamera, map, () => this.fetchDefaultEnv());
    this.saver = new ProjectSaver(library, map, (error) => problems.push({ message: String(error) }));
    library.sigThrowSentryError.connect(({ message, data }) => problems.push({ message, data }));
    library.sigImportWarning.connect(({ text }) => problems.push({ message: text }));
    // Connected while the library is still empty, so the tracker hears of everything added later.
    library.connectChangesTracker(this.changes, undoredo);
  }

  /** A new project with the content and identity of an archive. */
  static async open(archive: BinaryData): Promise<TestProject> {
    const project = new TestProject();
    await project.load(archive);
    return project;
  }

  /** Loads an archive under its own ids. */
  async load(archive: BinaryData): Promise<void> {
    const graph = await readProjectArchive(archive, UUIDProcessing.NONE);
    // The node that describes the project itself. If the archive lacks it, the project info stays
    // as it was and the load gets no project id.
    const node = graph.nodes.find(({ id }) => id === graph.originalRootId);
    if (node)
      this.library.projectInfo.initialize({ ...node, instanceId: node.instanceId ?? undefined, credits: [] });
    await this.loader.synchronousLoad(QeltImportType.WITH_ADDING_TO_LIBRARY, node?.id, graph);
  }

  /** Loads an archive under new ids, as the viewer does. */
  async import(archive: BinaryData, importType: QeltImportType = QeltImportType.WITH_ADDING_TO_LIBRARY) {
    // The new ids allow an archive to be imported into a project that already holds its objects.
    // Unlike `load`, this leaves the project info alone.
    const graph = await readProjectArchive(archive, UUIDProcessing.RECREATE_IMPORT);
    const data = (await this.loader.synchronousLoad(importType, graph.rootNodes[0], graph)) as
      | SceneLoadedData
      | undefined;
    // Runs even when the load returned nothing, so `data` may be undefined here.
    this.loader.initSceneLoadedData(data);
    return data;
  }

  /**
   * Names the object before it joins the library, so that listeners to the addition already see
   * the name. Without a parent it goes to the top level.
   */
  add<Kind extends Plugin>(object: Kind, name = object.getName(), parent: Plugin | null = null): Kind {
    object.setName(name);
    this.library.add(object, null, true, null, parent);
    return object;
  }

  /**
   * Searches all levels and takes the first match, so names should be unique within a test. The
   * cast to the wanted kind is not checked at run time.
   */
  get<Kind extends Plugin = Plugin>(name: string): Kind {
    const object = this.library.getAllRecursive().find((candidate) => candidate.getName() === name);
    if (!object) throw new Error(`The scene has no object "${name}"`);
    return object as Kind;
  }

  /** The names of the objects, such as "Group(Box, Light), Camera". */
  outline(objects: readonly Plugin[] = this.library.getAll()): string {
    // Calls itself for the children; an object without any gets no brackets, and an empty list
    // gives an empty string.
    return objects
      .map(({ name, children }) => (children.length > 0 ? `${name}(${this.outline(children)})` : name))
      .join(", ");
  }

  /**
   * A complete request with a fresh statistics tracker for each save. The given fields come last
   * and win, even one that is explicitly undefined.
   */
  request(request: Partial<SaveRequest> = {}): SaveRequest {
    return {
      tracker: new FileStatisticsTracker(),
      saveSpec: EmptySaveAllSpec,
      projectInfo: this.library.projectInfo,
      authorId: "author",
      defaultCamera: this.camera,
      attachedCamera: this.attachedCamera,
      ...request,
    };
  }

  /**
   * Turns a missing payload into an exception, so that a test cannot go on with nothing; errors
   * the saver reports are in `problems`.
   */
  async save(request?: Partial<SaveRequest>): Promise<ProjectPayload> {
    const payload = await this.saver.getNodesToSave(this.request(request));
    if (!payload) throw new Error("The save was aborted");
    return payload;
  }

  /** The archive of the whole scene; `damage` may change the payload first. */
  async pack(damage?: (payload: ProjectPayload) => void): Promise<Uint8Array<ArrayBuffer>> {
    const payload = await this.save();
    // The return value is ignored, so `damage` has to change the payload in place. It runs after
    // saving and before packing, which puts the altered data into the archive.
    damage?.(payload);
    return new Uint8Array(await (await packProjectArchive(payload)).arrayBuffer());
  }
}
