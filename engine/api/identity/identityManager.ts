import { Listeners } from "../../core/listeners";
import type { Cloud } from "../../core/platform/cloud";
import { isInternalAccountEmail } from "../../core/settings/internalAccount";
import { Signal } from "../../core/signal";
import type { App } from "../../viewer/app";
import { AnalyticsLogger } from "../analytics/analyticsLogger";
import { initViewerAnalytics } from "../analytics/initViewerAnalytics";
import { type CloudWorkspace, fetchWorkspace } from "../requests/workspaceQueries";
import { type CloudUser, fetchCurrentUser } from "./cloudUser";

/** Knows who has opened a viewer and which workspace owns its project, and builds the viewer's usage logger. */
export class IdentityManager {
  /** When both are known. */
  readonly sigUserAndWorkspaceUpdated = new Signal();
  /** The user belongs to the platform's own staff, who get the debug menu. */
  readonly sigStaffSignedIn = new Signal();
  /** Emitted by the AR button, for the usage log. */
  readonly sigArButtonOpen = new Signal();
  /** Whether a press of the AR button has met a device that counts as lacking AR. */
  readonly sigArUnsupported = new Signal<boolean>();

  /** Null when nobody is signed in. */
  user: CloudUser | null | undefined;
  workspace: CloudWorkspace | undefined;
  logger: AnalyticsLogger | undefined;
  private readonly logging = new Listeners();

  constructor(private readonly app: App) {}

  /** Where the workspace's shared projects and log records are served. */
  get cloud(): Cloud {
    return this.workspace?.customDomain ? `https://${this.workspace.customDomain}` : this.app.domain;
  }

  async initUser(): Promise<void> {
    const { app } = this;
    if (this.user || app.shouldSkipIdentity()) return;
    this.user = await app.whileAlive(fetchCurrentUser(app.domain).catch(() => null)); // it logs its failures
    if (isInternalAccountEmail(this.user?.email)) this.sigStaffSignedIn.emit();
    app.finishLoadingTime ??= new Date();
    this.initLogging();
    this.emitUserAndWorkspaceUpdated();
  }

  async initWorkspace(): Promise<void> {
    const { parameters, domain } = this.app;
    const id = parameters.ownerId || parameters.workspace?.uuid;
    if (!id) return;
    try {
      this.workspace = await fetchWorkspace(id, domain);
      this.emitUserAndWorkspaceUpdated();
    } catch (error) {
      console.error("Error getting workspace info", error);
    }
  }

  /** Stops the former logger, so that no event is logged twice. */
  initLogging(): void {
    const { app, logging } = this;
    logging.removeAll();
    const logger = new AnalyticsLogger({
      source: "zintara_4",
      user: this.user,
      workspaceId: this.workspace?.uuid,
      projectId: app.parameters.model,
      gpu: app.renderer.getGraphicCardInfo(),
      cloud: this.cloud,
    });
    this.logger = logger;
    logging.add(() => logger.dispose());
    initViewerAnalytics(app, logging);
  }

  emitUserAndWorkspaceUpdated(): void {
    if (this.user && this.workspace) this.sigUserAndWorkspaceUpdated.emit();
  }

  dispose(): void {
    this.logging.removeAll();
  }
}
