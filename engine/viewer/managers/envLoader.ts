/*
 * Turns the environment nodes of the platform's stock folders into a flat list of entries, and
 * puts a chosen environment into the scene's background. A lookup by name goes through the list
 * that loadEnvs has filled, then takes the same path as a load by id: fetch the node, let the
 * project loader build it, copy the result into the renderer settings. Loads may overlap, and a
 * shared token decides which of them may touch the background. The default environment is only
 * fetched as a node here and isn't shown.
 */
import { NodeCategory } from "../../api/enums";
import type { ResourcesSDK } from "../../api/graphql/resourcesSdk";
import { graphQLNodeFullQuery } from "../../api/graphql/selections";
import type { ApiNode } from "../../api/records/apiRecords";
import { resourcesNodeToNodeInfo } from "../../api/records/conversions";
import type { NodeInfo } from "../../api/records/nodeInfo";
import { getThumbnailUrl } from "../../api/requests/binaries";
import { searchNodeQueryToAllNodesFilters } from "../../api/requests/projectQueries";
import { deployment } from "../../core/platform/deployment";
import { getUuidV4String } from "../../core/uuid";
import type { SceneLibrary } from "../../library/sceneLibrary";
import { QeltImportType } from "../../loading/load/importType";
import type { ProjectLoader } from "../../loading/projectLoader";
import { BGOptions } from "../../materials/environment/bgOptions";

export interface EnvironmentEntry {
  readonly projectId: string | undefined;
  /** The node's id. */
  readonly itemId: string;
  /**
   * The name without its sorting number. It needn't be unique, even within the whole list.
   */
  readonly name: string;
  readonly tags: readonly string[];
  /** The URL of its thumbnail. */
  readonly src: string | null;
  readonly folderId: string;
}

/**
 * Any object with these three members will do, such as a test project with another API.
 */
interface Services {
  readonly resourcesApi: ResourcesSDK;
  readonly library: SceneLibrary;
  readonly loader: ProjectLoader;
}

/** Lists the platform's stock environments and loads them into the scene's background. */
export class EnvLoader {
  /**
   * Entries are new objects, so the set would not merge two that describe the same node. Its
   * insertion order matters to searchEnvs.
   */
  readonly envs = new Set<EnvironmentEntry>();
  /**
   * Kept after success too, so later calls get the same settled promise and send no queries.
   */
  private listing: Promise<void> | null = null;
  /**
   * The token of the newest request, compared by identity: asking twice for the same node still
   * makes two different requests.
   */
  private latestLoad: object | null = null;

  constructor(private readonly app: Services) {}

  /** Lists them once, unless that fails. */
  loadEnvs(): Promise<void> {
    this.listing ??= Promise.all(deployment.stockEnvironmentFolderIds.map((id) => this.listFolder(id))).then(
      (folders) => {
        // Runs once all folders have answered, so a failure in one of them adds nothing and a
        // retry can't leave duplicates behind. The entries follow the order of the folder ids, not
        // of the answers.
        for (const entry of folders.flat()) this.envs.add(entry);
      },
      (error) => {
        // Without this reset the rejected promise would be handed to every later caller. The error
        // is thrown on, so those already waiting still learn of it.
        this.listing = null;
        throw error;
      },
    );
    return this.listing;
  }

  /**
   * Throws for a name that isn't listed, also when loadEnvs hasn't finished yet, whereas a failure
   * of the load itself gives null.
   */
  async searchEnvs(name: string): Promise<BGOptions | null> {
    const entry = [...this.envs].findLast((candidate) => candidate.name === name);
    if (!entry) throw new Error("Environment not found");
    return this.loadEnvironment(entry.itemId);
  }

  /** Resolves with null when it fails. One that arrives after a later one was asked for isn't shown. */
  async loadEnvironment(nodeId: string): Promise<BGOptions | null> {
    const { library, loader } = this.app;
    const load = {};
    // Set before the first await, so that the order of the calls counts and not that of the
    // answers. A load that fails leaves its token in place.
    this.latestLoad = load;
    try {
      const node = await this.fetchNode(nodeId);
      const environment = await loader.progressiveLoadNode(QeltImportType.WITHOUT_SCENE_SETTINGS, node);
      // Caught below like a failed fetch, so the caller gets null and the background stays as it
      // was.
      if (!(environment instanceof BGOptions)) throw new Error(`Node ${nodeId} is no environment`);
      if (this.latestLoad !== load) return environment;
      // Copies into the existing background object, and before the signal, so that whoever reacts
      // to it finds the new values.
      library.rendererSettings.background.copy(environment);
      library.sigUpdateMaterialThumbnailer.emit();
      return environment;
    } catch (error) {
      console.error("Failed to load environment.", error);
      return null;
    }
  }

  /** A fork of the environment for projects that have none. */
  async fetchDefaultEnvironment(): Promise<NodeInfo> {
    try {
      const node = await this.fetchNode(this.app.library.projectInfo.getAppConfig().defaultEnvironmentId);
      // The later keys override those of the spread: the fork gets a fresh id and keeps the stock
      // node's id as its origin.
      return { ...node, forkedFromId: node.id, id: getUuidV4String() };
    } catch (error) {
      console.warn("Error while trying to load the default environment"); // as it always is offline
      throw error;
    }
  }

  /** Drops the number by which the stock is sorted: "0012_Sky" and "0012Sky" are "Sky". */
  processNumberedName(name: string): string {
    // With an underscore the second part counts, whatever the first one holds: "Old_Sky_2" gives
    // "Sky". Without one, exactly four leading digits are cut off.
    return (name.split("_")[1] ?? name.replace(/^\d{4}/, "")).trim();
  }

  private async fetchNode(id: string): Promise<NodeInfo> {
    const query = await this.app.resourcesApi.query();
    const { node } = await query<{ node: ApiNode }>({ node: [{ id }, graphQLNodeFullQuery] });
    return resourcesNodeToNodeInfo(node);
  }

  private async listFolder(folderId: string): Promise<EnvironmentEntry[]> {
    const query = await this.app.resourcesApi.query();
    const filters = searchNodeQueryToAllNodesFilters({
      folderId,
      category: NodeCategory.ENVIRONMENT,
      libraryItem: true,
    });
    const { allNodes } = await query<{ allNodes: ApiNode[] }>({
      allNodes: [{ filters }, graphQLNodeFullQuery],
    });
    // Sorts in descending order by the stored names, before their numbers are dropped, so
    // "0002Studio" comes ahead of "0001_Sky".
    return allNodes
      .sort((a, b) => b.name.localeCompare(a.name))
      .map((stored) => {
        const node = resourcesNodeToNodeInfo(stored);
        const name = this.processNumberedName(node.name);
        return {
          projectId: stored.projectId,
          itemId: node.id,
          name,
          tags: node.keywords,
          src: getThumbnailUrl(node),
          folderId,
        };
      });
  }
}
