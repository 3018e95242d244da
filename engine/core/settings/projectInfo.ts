import { Signal } from "../signal";
import { getUuidV4String, uuidToUuidBase62 } from "../uuid";
import type { Credits } from "./credits";
import {
  type AppConfig,
  PROJECT_DEFAULT_NAME,
  ProdAppConfig,
  QELT_ENV,
  QELT_VERSION,
  StageAppContig,
} from "./projectDefaults";

/** A file that the platform keeps beside a project, one for each purpose. */
export interface ProjectFile {
  readonly purpose: string;
  readonly urls?: readonly string[];
  readonly sizes?: readonly number[];
  readonly status?: readonly string[];
}

/** The settings with which a project is shared. */
export type ProjectLink = Readonly<Record<string, unknown>>;

/** The public description of a shared project. */
export interface ProjectScene {
  readonly id: string;
  readonly name: string;
  readonly description: string;
  readonly keywords?: readonly string[] | null;
  readonly forkedFromId?: string;
  readonly instanceId?: string;
  readonly credits: Credits[];
  readonly ownerId?: string;
  readonly folder?: string | null;
  readonly files?: readonly ProjectFile[] | null;
  readonly published?: readonly string[];
  readonly readonly?: boolean;
  readonly qeltVersion?: string;
  readonly view?: ProjectLink | null;
}

const PRODUCTION = /^(?:prod|production)?$/i;

/** Who and what the open project is, beside its scene. */
export class ProjectInfo {
  readonly sigProjectRenamed = new Signal<string>();
  readonly sigPublishedChanged = new Signal<void>();
  private projectName = PROJECT_DEFAULT_NAME;
  private description = "";
  private modelUuidToSave = getUuidV4String();
  private failedLoadUuid: string | undefined;
  private tags: readonly string[] = [];
  private link: ProjectLink | null = null;
  private forkedFromProjectID: string | undefined;
  private instanceId: string | undefined;
  private rootCredits: Credits[] = [];
  private projectFolder = "";
  private readonly files = new Map<string, ProjectFile>();
  private initialQeltVersion = "";
  private readonly appConfig = PRODUCTION.test(QELT_ENV) ? ProdAppConfig : StageAppContig;
  private ownerId: string | undefined;
  private published: readonly string[] | undefined;
  private readonly: boolean | undefined;

  /** Copies the data of a shared project without emitting. */
  initialize(scene: ProjectScene): void {
    this.projectName = scene.name;
    this.description = scene.description;
    this.modelUuidToSave = scene.id;
    this.tags = scene.keywords ?? [];
    this.forkedFromProjectID = scene.forkedFromId;
    this.instanceId = scene.instanceId;
    this.rootCredits = scene.credits;
    this.ownerId = scene.ownerId;
    this.setProjectFolder(scene.folder);
    for (const file of scene.files ?? []) this.addProjectFile(file);
    this.published = scene.published;
    this.readonly = scene.readonly;
    this.initialQeltVersion = scene.qeltVersion ?? "";
    this.link = scene.view ?? null;
  }

  getName(): string {
    return this.projectName;
  }

  setName(name: string): this {
    this.projectName = name;
    this.sigProjectRenamed.emit(name);
    return this;
  }

  getDescription(): string {
    return this.description;
  }

  setProjectInfo(name: string, tags: readonly string[] | null | undefined, description: string): void {
    this.setName(name);
    this.description = description;
    this.tags = [...(tags ?? [])];
  }

  getTags(): string[] {
    return [...this.tags];
  }

  setOwnerId(ownerId: string | undefined): void {
    this.ownerId = ownerId;
  }

  getOwnerId(): string | undefined {
    return this.ownerId;
  }

  getInstanceId(): string | undefined {
    return this.instanceId;
  }

  setLink(link: ProjectLink | null): void {
    this.link = link;
  }

  /** A copy that the caller may change. */
  getLink(): ProjectLink | null {
    return structuredClone(this.link);
  }

  // Origin

  getForkedFromProjectID(): string | undefined {
    return this.forkedFromProjectID;
  }

  /** Not a copy: a save adds its author to it. */
  getRootCredits(): Credits[] {
    return this.rootCredits;
  }

  deserializeSceneNode(
    forkedFromId: string | undefined,
    credits: readonly Credits[] | null | undefined,
  ): void {
    this.forkedFromProjectID = forkedFromId;
    this.rootCredits = [...(credits ?? [])];
  }

  projectForked(forkedFromId: string, credits: readonly Credits[]): void {
    this.forkedFromProjectID = forkedFromId;
    this.rootCredits.push(...credits);
  }

  // The id under which the next save stores the project

  setModelUuidToSave(id: string): this {
    this.modelUuidToSave = id;
    return this;
  }

  getModelUuidAsSaved(): string {
    return this.modelUuidToSave;
  }

  getModelUuid62AsSaved(): string {
    return uuidToUuidBase62(this.modelUuidToSave);
  }

  /** Saves go to a new project from now on; the id of the one that failed to load is kept. */
  regenerateModelUuidToSave(): string {
    this.failedLoadUuid = this.modelUuidToSave;
    this.modelUuidToSave = getUuidV4String();
    return this.modelUuidToSave;
  }

  getFailedLoadID(): string | undefined {
    return this.failedLoadUuid;
  }

  // Folder and files

  setProjectFolder(folder: string | null | undefined): this {
    // Folder ids come out of URLs, where a missing one reads "undefined".
    this.projectFolder = folder && folder !== "undefined" ? folder : "";
    return this;
  }

  getProjectFolder(): string {
    return this.projectFolder;
  }

  getAllProjectFiles(): ProjectFile[] {
    return [...this.files.values()];
  }

  replaceProjectFiles(files: readonly ProjectFile[]): void {
    this.files.clear();
    for (const file of files) this.addProjectFile(file);
  }

  getProjectFile(purpose: string): ProjectFile | undefined {
    return this.files.get(purpose);
  }

  addProjectFile(file: ProjectFile): void {
    this.files.set(file.purpose, file);
  }

  removeProjectFile(purpose: string): void {
    this.files.delete(purpose);
  }

  // Publishing and versions

  setPublished(published: readonly string[] | undefined): void {
    this.published = published;
    this.sigPublishedChanged.emit();
  }

  /** The ids of the published copies, newest first; missing while they aren't known. */
  getPublished(): readonly string[] | undefined {
    return this.published;
  }

  addPublished(id: string): void {
    this.setPublished([id, ...(this.published ?? [])]);
  }

  /** A project counts as published until the opposite is known. */
  isPublished(): boolean {
    return this.published?.length !== 0;
  }

  getReadonly(): boolean | undefined {
    return this.readonly;
  }

  setReadonly(readonly: boolean): void {
    this.readonly = readonly;
  }

  getQeltVersion(): string {
    return QELT_VERSION;
  }

  /** The version with which the loaded project was saved. */
  getInitialQeltVersion(): string {
    return this.initialQeltVersion;
  }

  getQeltEnvironment(): string {
    return QELT_ENV;
  }

  getAppConfig(): AppConfig {
    return { ...this.appConfig };
  }
}
