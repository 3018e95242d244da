/*
 * Renders the whole app in a real browser page and lets a test play the server, the host and the
 * user. A test sets the public fields, calls start, acts through the short helpers at the end of
 * the class, and calls end to clear what outlives a test. The fake platform reads most fields at
 * the moment of a call, so changing them while the app runs changes its next answer. Each list
 * request is recorded in calls, next to logouts.
 */
import { QueryClient, QueryClientProvider } from "@tanstack/react-query";
import { StrictMode } from "react";
import { createRoot, type Root } from "react-dom/client";
import { HashRouter } from "react-router";
import { expect, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { SessionUser } from "../../../shared/auth/session";
import type { CallbackError } from "../../../shared/auth/urls";
import type { DownloadedProject } from "../../../shared/downloadedProject";
import { mergeDownloadedProject } from "../../../shared/mergeDownloadedProject";
import { SHELL_TOKEN } from "../../../shared/shellToken";
import { useVersionStore } from "../../downloads/versions/versionStore";
import { ConnectionStateProvider } from "../../platform/connection";
import type { PlatformBridge } from "../../platform/platformBridge";
import { PlatformContext } from "../../platform/usePlatform";
import { useAuthStore } from "../../session/authStore";
import "../../ui/base.css";
import { App } from "../App";
import type { ApiProject } from "../data/folderProjects";

/**
 * This user passes the sign-in gates: consent is current, the profile is complete and the address
 * is verified.
 */
const ada: SessionUser = {
  id: "ada",
  username: "Ada Lind",
  consent: { status: "current", terms: true, privacy: true },
  profile: { complete: true, exempt: false },
  emailVerified: true,
};

/** Projects saved by a newer editor can't be shown. */
const APP_VERSIONS = { version: "2.0.0", minSupportedKavrelVersion: "4.0.0" };

/** Project ids are strings of hexadecimal digits. */
const listed = (id: string, name: string, keywords: string[] = []): ApiProject => ({
  id,
  name,
  keywords,
  published: [`${id}-new`],
  kavrelVersion: "1.0.0",
});

/** The whole app with a signed-in user, on a small fake platform. */
export class TestApp {
  readonly workspaces = [
    { id: "studio", name: "Studio" },
    { id: "goods", name: "Goods" },
  ];
  readonly folders = [
    { id: "chairs", name: "Chairs" },
    { id: "lamps", name: "Lamps" },
  ];
  /**
   * Keyed by folder id. The stool has "chair" only inside its keyword, so a search through names
   * alone would miss it.
   */
  readonly projects: Record<string, ApiProject[]> = {
    chairs: [listed("c1", "Lounge chair"), listed("c2", "Stool", ["armchair"])],
    lamps: [listed("a1", "Table lamp")],
  };
  downloads: DownloadedProject[] = [];
  /** False in a plain browser. */
  isDesktop = true;
  /**
   * When false, the session check answers null, just as for a signed-out user; the reachability
   * probe tells the two apart. List requests don't look at this field.
   */
  isReachable = true;
  isSignedIn = true;
  hasFocus = true;
  /** Names of lists that fail. */
  readonly broken = new Set<string>();
  /** Calls for lists that the user's role doesn't allow. */
  readonly forbidden = new Set<string>();
  /** The page's calls to the platform and the host, in order. */
  readonly calls: string[] = [];
  /**
   * A test may replace this function and the two below even after start, because the platform
   * looks them up at each call.
   */
  downloadProject = async (id: string) => `projects/${id}.qelt3`;
  removeProject = async (_id: string) => {};
  deleteAccount = async () => {};
  /** Tells the sign-in screen that the user has signed in on the platform's page. */
  onSessionEstablished = () => {};
  readonly authErrorListeners = new Set<(code: CallbackError) => void>();
  private root: Root | null = null;

  /**
   * Answers any query by the first known word in its text. The checks run in a fixed order: signed
   * out, broken, forbidden, then data.
   */
  private async graphql(query: string, variables: Readonly<Record<string, unknown>> = {}) {
    const [list] = /workspaces|folders|projects|view|scene|files|published/.exec(query) ?? ["nothing"];
    // An entry is the list's name and the id it was asked for, such as "projects chairs", or just
    // "workspaces" without an id. Entries of the forbidden set must have this same form, while the
    // broken set holds bare list names.
    const call = [list, variables.workspaceId ?? variables.folderId].filter(Boolean).join(" ");
    // Recorded before the checks below, so failed attempts and retries count too.
    this.calls.push(call);
    if (!this.isSignedIn) {
      const errors = list === "nothing" ? undefined : [{ message: "Nobody is signed in" }];
      return { data: { user: null }, errors };
    }
    // A broken list rejects like a failed request, whereas a forbidden one resolves with an error
    // in its result.
    if (this.broken.has(list)) throw new Error("API error: 503");
    if (this.forbidden.has(call)) return { errors: [{ message: "No", extensions: { code: "FORBIDDEN" } }] };
    // A folder without an entry is empty, not an error.
    const projects = { items: this.projects[String(variables.folderId)] ?? [] };
    const workspace = { folders: { items: this.folders } };
    // One answer carries the shapes of all three lists, and the caller picks its own part. The
    // folders are the same in each workspace.
    return { data: { user: { workspaces: { items: this.workspaces } }, workspace, folder: { projects } } };
  }

  private platform(): PlatformBridge {
    const silent = () => () => {};
    const windowControls = { isMaximized: async () => false, onMaximizedChanged: silent };
    // A promise that never settles keeps the caller in its loading state.
    const forever = () => new Promise(() => {});
    const viewer = { getFullscreen: async () => false, onFullscreenChanged: silent };
    const platform = {
      clearAllLocalProjectDownloads: async () => {},
      auth: {
        checkSession: async () => (this.isReachable && this.isSignedIn ? ada : null),
        logout: async () => void this.calls.push("logout"),
        deleteAccount: () => this.deleteAccount(),
        onSessionEstablished: (listener: () => void) => {
          // Only the latest listener is kept, and unsubscribing does nothing. Strict mode
          // subscribes twice, and the second listener is the one that a test calls.
          this.onSessionEstablished = listener;
          return () => {};
        },
        closeLogin: async () => {},
        onAuthError: (listener: (code: CallbackError) => void) => {
          this.authErrorListeners.add(listener);
          return () => this.authErrorListeners.delete(listener);
        },
        onLoginSurfaceDismissed: silent,
      },
      api: {
        graphql: this.graphql.bind(this),
        probeReachable: async () => this.isReachable,
      },
      files: {
        downloadProject: (id: string) => this.downloadProject(id),
        deleteProject: async () => {},
        // A project that is opened stays on its loading display.
        downloadProjectForViewing: forever,
        localArchiveHasUnboundVariableCustomizers: forever,
        getLocalViewerUrl: forever,
        releaseTemporaryViewerProjects: async () => {},
      },
      db: {
        getDownloadedProjects: async () => this.downloads,
        upsertProject: async (project: DownloadedProject) => {
          this.downloads = mergeDownloadedProject(this.downloads, project);
        },
        removeProject: async (id: string) => {
          // Comes first, so that a replacement that throws or hangs leaves the project among the
          // downloads.
          await this.removeProject(id);
          this.downloads = this.downloads.filter(({ uuid }) => uuid !== id);
        },
      },
      system: { setKeepAwake: async () => {} },
      desktopExtras: { platform: "win32", windowControls, viewer },
    };
    // Only a part of the bridge exists here. A method left out is undefined, and calling it
    // throws, so a test that reaches further needs an addition above.
    return platform as unknown as PlatformBridge;
  }

  /** Starts the app at a path, in a window of the given width. */
  async start(path = "/", width = 1280): Promise<void> {
    // The size and the path must be set before the render, since the first layout and the router's
    // first location depend on them.
    await page.viewport(width, 700);
    window.location.hash = path;
    vi.spyOn(document, "hasFocus").mockImplementation(() => this.hasFocus);
    // The user agent is fixed here, so isDesktop must be set before start; the focus above is read
    // anew at each call.
    vi.spyOn(navigator, "userAgent", "get").mockReturnValue(this.isDesktop ? SHELL_TOKEN : "Browser");
    vi.stubGlobal("desktopApi", {});
    // Builds a new response per call, because a body can be read only once.
    vi.stubGlobal("fetch", async () => Response.json(APP_VERSIONS));
    const element = document.createElement("div");
    element.id = "root";
    document.body.append(element);
    this.root = createRoot(element);
    // Unless a query sets its own options, a failing list is asked for twice without a pause, and
    // a list younger than 30 seconds isn't fetched again on a remount.
    const queries = { retry: 1, retryDelay: 0, staleTime: 30_000 };
    this.root.render(
      <StrictMode>
        <QueryClientProvider client={new QueryClient({ defaultOptions: { queries } })}>
          <HashRouter useTransitions={false}>
            <PlatformContext value={this.platform()}>
              <ConnectionStateProvider>
                <App />
              </ConnectionStateProvider>
            </PlatformContext>
          </HashRouter>
        </QueryClientProvider>
      </StrictMode>,
    );
    await expect.poll(() => document.querySelector("h1, h2")).not.toBeNull();
  }

  end(): void {
    // Unmounting comes first, so that effects clean up while the stubs and the platform are still
    // there.
    this.root?.unmount();
    document.body.replaceChildren();
    localStorage.clear();
    sessionStorage.clear();
    // The stores live in their modules and would carry over to the next test. The second argument
    // replaces the state instead of merging into it.
    useAuthStore.setState(useAuthStore.getInitialState(), true);
    useVersionStore.setState(useVersionStore.getInitialState(), true);
    vi.restoreAllMocks();
    vi.unstubAllGlobals();
  }

  press = (name: string) => page.getByRole("button", { name, exact: true }).click();
  follow = (name: string) => page.getByRole("link", { name, exact: true }).click();
  type = (keys: string) => userEvent.keyboard(keys);
  sees = (text: string) => expect.element(page.getByText(text, { exact: true })).toBeVisible();
  /**
   * Retries until the text is gone, but passes at once if it hasn't appeared yet. Wait for
   * something else first.
   */
  misses = (text: string) => expect.element(page.getByText(text, { exact: true })).not.toBeInTheDocument();
  /** Waits until the app is at a path. */
  isAt = (path: string) => expect.poll(() => window.location.hash).toBe(`#${path}`);
}
