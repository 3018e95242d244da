import { findShortId } from "../../shared/shortId";
import { resourceViewToOldView, type ShareView } from "../api/records/shareView";
import type { ProjectSharingInfo } from "../api/requests/projectSharingInfo";
import { fetchFolderInfo } from "../api/requests/workspaceQueries";
import { ProjectInfo } from "../core/settings/projectInfo";
import { uuidBase62ToUuid } from "../core/uuid";

export interface WorkspaceInfo {
  readonly name: string;
  readonly uuid: string;
  readonly picture?: string | null;
  readonly folderId?: string;
}

// The allow list `settings` is not among them: the embedding page writes the query.
const TEXT_PARAMETERS = [
  "url",
  "model",
  "apiId",
  "published",
  "config",
  "ownerId",
  "mode",
  "folderId",
] as const;
const FLAG_PARAMETERS = ["unsupported", "ar_only", "forceUpdate"] as const;

/** What a viewer was embedded to show, from its host element or the page's URL, and how that project is shared. */
export class QeltSearchParams {
  /** A file to import into the empty scene. */
  url = "";
  /** The project's id. */
  model = "";
  apiId = "";
  /** The id of a stored configuration. */
  config = "";
  ownerId = "";
  /** Empty, or "upload". */
  mode = "";
  folderId = "";
  /** Shows AR as unsupported. */
  unsupported = false;
  ar_only = false;
  /** Generates the AR files even where they exist. */
  forceUpdate = false;
  /** The hosts that may embed the project; none means all. */
  settings: { readonly domains?: readonly string[] } = { domains: [] };
  link: ShareView | undefined;
  workspace: WorkspaceInfo | undefined;
  private reading: Promise<void> | null = null;

  constructor(
    private readonly getProjectInfo: (projectId: string) => Promise<ProjectSharingInfo>,
    private readonly documentRoot: Document | ShadowRoot,
    private readonly webComponent?: Element | null,
    private readonly projectInfo = new ProjectInfo(),
  ) {}

  /** The id of the project's newest published copy, or its own: AR files are named after it. */
  get published(): string {
    return this.projectInfo.getPublished()?.[0] ?? this.model;
  }

  set published(id: string) {
    this.projectInfo.setPublished(id ? [id] : undefined);
  }

  /** Calls that overlap share one run. */
  getParamsFromURL(): Promise<void> {
    this.reading ??= this.read().finally(() => {
      this.reading = null;
    });
    return this.reading;
  }

  private async read(): Promise<void> {
    const isElement = "host" in this.documentRoot;
    if (isElement) this.readAttributes();
    else this.readQuery();
    // The page of an element that names its content isn't ours, and many shops keep their products under "/p/".
    const shortId = isElement && (this.model || this.url) ? null : findShortId(location.pathname);
    if (shortId !== null) this.model = uuidBase62ToUuid(shortId);
    if (this.model) await this.fetchProjectInfo();
    else if (this.folderId) await this.fetchFolderInfo();
  }

  private readAttributes(): void {
    const get = (name: string) => this.webComponent?.getAttribute(name) ?? "";
    if (get("model")) this.model = uuidBase62ToUuid(get("model"));
    this.url = get("url") || this.url;
    this.apiId = get("apiId") || get("api-id") || this.apiId;
    this.mode = get("mode") || this.mode;
  }

  private readQuery(): void {
    const query = new URLSearchParams(location.search);
    for (const name of TEXT_PARAMETERS) {
      const value = query.get(name);
      if (value) this[name] = value;
    }
    for (const name of FLAG_PARAMETERS) {
      const value = query.get(name);
      if (value) this[name] = value.toLowerCase() !== "false" && Number(value) !== 0;
    }
  }

  private async fetchProjectInfo(): Promise<void> {
    try {
      const { published, view, settings, folder } = await this.getProjectInfo(this.model);
      const { id, name, picture } = folder.workspace;
      this.projectInfo.setPublished(published ?? []);
      this.ownerId = id;
      this.link = view ? resourceViewToOldView(view, this.model) : undefined;
      this.settings = settings?.whitelistingSettings ?? {};
      this.workspace = { name, uuid: id, picture };
    } catch (error) {
      console.error(error);
      this.projectInfo.setPublished(undefined);
    }
  }

  private async fetchFolderInfo(): Promise<void> {
    const folder = await fetchFolderInfo(this.folderId);
    const { id, name, picture } = folder.workspace;
    this.workspace = { name, uuid: id, picture, folderId: folder.id };
  }
}
