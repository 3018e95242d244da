/*
 * Binds the project operations, which are free functions that take the environment as an argument,
 * to the cloud of one client. The properties are set up when an instance is constructed, and calls
 * go straight to the function behind them, whose result is returned unchanged. Where cloud
 * directly follows one or two plain arguments, unary and binary do the binding; other argument
 * orders are written out. Because the bound functions are arrow functions, they can be handed
 * around without losing the instance.
 */
import type { Cloud } from "../core/platform/cloud";
import { getEnvironmentThumbnailLink } from "../core/platform/contentUrls";
import { ClientApi } from "./clientApi";
import type { QueryScope } from "./enums";
import { getBinary, getThumbnailUrl } from "./requests/binaries";
import { downloadZip } from "./requests/downloadZip";
import * as mutations from "./requests/projectMutations";
import * as queries from "./requests/projectQueries";
import * as views from "./requests/shareViews";
import { checkRepo2JobStatus } from "./saving/checkRepo2JobStatus";
import { type SaveProjectArguments, saveProject } from "./saving/saveProject";

/** Every operation on projects, for one environment. */
export class ResourcesProjectApi extends ClientApi {
  /**
   * The same query as getProject, under a second name.
   */
  readonly getModel = this.unary(queries.getProject);
  readonly getModelOld = this.unary(queries.getModelOld);
  readonly getNode = this.unary(queries.getNode);
  /**
   * Written out because cloud comes third here, after two optional values that unary would not
   * pass on.
   */
  readonly keywords = (workspaceId?: string, size?: number) =>
    queries.keywords(workspaceId, size, this.cloud);
  /**
   * Taken over without binding, so this client's cloud plays no part in it.
   */
  readonly getBinary = getBinary;
  readonly getProject = this.unary(queries.getProject);
  readonly searchProjects = (query: queries.ProjectSearchQuery, scope?: QueryScope) =>
    queries.searchProjects(query, scope, this.cloud);
  readonly getProjectCount = this.unary(queries.getProjectCount);
  readonly searchNodes = (query: queries.NodeSearchQuery, scope?: QueryScope) =>
    queries.searchNodes(query, scope, this.cloud);
  readonly getNodeCount = this.unary(queries.getNodeCount);
  readonly putProps = this.binary(mutations.putProps);
  readonly renameProject = this.binary(mutations.renameProject);
  readonly uploadProjectFiles = this.binary(mutations.uploadProjectFiles);
  readonly deleteModelForever = this.unary(mutations.deleteModelForever);
  /**
   * cloud comes after the spread, so this client's environment wins even over an object that
   * carries its own.
   */
  readonly saveProject = (args: Omit<SaveProjectArguments, "cloud">) =>
    saveProject({ ...args, cloud: this.cloud });
  readonly postCopy = this.unary(mutations.postCopy);
  readonly getJob = this.unary(queries.getJob);
  readonly getAllTimestamps = this.unary(queries.getAllTimestamps);
  readonly checkRepo2JobStatus = this.unary(checkRepo2JobStatus);
  readonly fetchProject = this.unary(queries.fetchProject);
  readonly downloadZip = this.unary(downloadZip);
  readonly getThumbnailUrl = getThumbnailUrl;
  readonly getEnvironmentThumbnailLink = getEnvironmentThumbnailLink;
  readonly deleteComment = this.binary(mutations.deleteComment);
  readonly postComment = this.binary(mutations.postComment);
  readonly putComment = this.binary(mutations.putComment);
  readonly get1Link = this.unary(views.get1Link);
  readonly get1LinksForProjects = this.unary(views.get1LinksForProjects);
  readonly update1Link = this.binary(views.update1Link);
  readonly replace1Link = this.binary(views.replace1Link);
  readonly updateOrCreate1Link = this.binary(views.updateOrCreate1Link);
  /**
   * cloud sits between the two arguments, which rules out binary.
   */
  readonly delete1Link = (projectUuidBase62: string, asAService?: boolean) =>
    views.delete1Link(projectUuidBase62, this.cloud, asAService);

  /**
   * The fields above can call this while they are being set up, since methods are on the prototype
   * by then. cloud is read at each call, and further arguments are dropped.
   */
  private unary<A, Result>(operation: (a: A, cloud: Cloud) => Result) {
    return (a: A) => operation(a, this.cloud);
  }

  /**
   * As unary, for operations with two arguments ahead of cloud.
   */
  private binary<A, B, Result>(operation: (a: A, b: B, cloud: Cloud) => Result) {
    return (a: A, b: B) => operation(a, b, this.cloud);
  }
}
