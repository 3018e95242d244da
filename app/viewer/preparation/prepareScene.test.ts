/*
 * Runs `prepareScene` against a fake platform and compares the list of states that it sets, each
 * flattened to a short string. `prepare` builds a complete set of inputs, lets a case override
 * some of them, and returns the list once the run has ended. The query client, the signal and the
 * list are new for each call, whereas the temporary copy and the stubbed storage carry over from
 * one call to the next. The later tests use that to play several runs in a row.
 */
import { QueryClient } from "@tanstack/react-query";
import { afterEach, expect, it, vi } from "vitest";
import type { PlatformBridge } from "../../platform/platformBridge";
import { type Preparation, prepareScene, type SceneState } from "./prepareScene";
import { temporaryCopyCache } from "./temporaryCopyCache";
import { clearViewerCrashGuard } from "./viewerCrashGuard";

// The temporary copy lives in a module variable and the cases share the project "p". A copy left
// behind would be handed to the next case, which would then skip its download.
afterEach(() => {
  temporaryCopyCache.releaseAll();
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

/**
 * `files` stands apart from the other inputs, so that a case replaces one method and keeps the
 * rest of the fake ones.
 */
type Setup = Partial<Preparation> & { readonly files?: Partial<PlatformBridge["files"]> };

/**
 * `Promise<never>` fits methods that resolve with a boolean as well as those that resolve with a
 * string, so one helper can fail checks and downloads.
 */
const fails = async (): Promise<never> => {
  throw new Error("Download failed: 404");
};
const yes = async () => true;
const DOWNLOADED = { localFilePath: "old" };

function describe(state: SceneState): string {
  if (state.status === "preparing") return state.phase;
  if (state.status === "showing") return state.url;
  return state.status === "failed" ? state.message : `blocked at ${state.attemptCount}`;
}

/** Runs one preparation and returns the states that it set. */
async function prepare({ files, ...inputs }: Setup): Promise<string[]> {
  const states: string[] = [];
  const platform = {
    api: { graphql: async () => ({}) },
    files: {
      // The prefix keeps the path visible in the result: "local:old" is the existing download,
      // "local:new" the one that `downloadProject` returned.
      getLocalViewerUrl: async (_: string, path: string) => `local:${path}`,
      downloadProject: async () => "new",
      downloadProjectForViewing: async () => "blob:copy",
      localArchiveHasUnboundVariableCustomizers: async () => false,
      localArchiveMissingSnapshotCustomizers: async () => false,
      ...files,
    },
  } as unknown as PlatformBridge;
  // The case's inputs are spread last, so they win over these defaults, and an explicit
  // `undefined` removes a default.
  await prepareScene({
    ...{
      platform,
      queryClient: new QueryClient(),
      projectId: "p",
      sharedProjectId: "s",
      sharedUrl: undefined,
    },
    ...{ localFilePath: undefined, skipDownloaded: false, isListLoading: false, isOnline: true },
    currentUrl: undefined,
    // Stands for a visit with no earlier project to wait for.
    previousProjectReleased: async () => {},
    signal: new AbortController().signal,
    setState: (state) => states.push(describe(state)),
    ...inputs,
  });
  return states;
}

// The third column lists the states after "loadingScene". An empty list means that the run ended
// there, still preparing.
it.each<[string, Setup, string[]]>([
  ["waits for the downloads list", { isListLoading: true }, []],
  ["shows a download", DOWNLOADED, ["local:old"]],
  [
    "checks nothing offline",
    { ...DOWNLOADED, isOnline: false, files: { localArchiveHasUnboundVariableCustomizers: yes } },
    ["local:old"],
  ],
  [
    "takes a failed check as passed",
    { ...DOWNLOADED, files: { localArchiveHasUnboundVariableCustomizers: fails } },
    ["local:old"],
  ],
  [
    "refreshes a download that lacks customizers",
    { ...DOWNLOADED, files: { localArchiveMissingSnapshotCustomizers: yes } },
    ["downloadingProject", "local:new"],
  ],
  [
    "keeps the old file when the refresh fails",
    { ...DOWNLOADED, files: { localArchiveHasUnboundVariableCustomizers: yes, downloadProject: fails } },
    ["downloadingProject", "local:old"],
  ],
  ["fetches a temporary copy", {}, ["downloadingProject", "blob:copy"]],
  [
    "skips a download that failed to load",
    { ...DOWNLOADED, skipDownloaded: true },
    ["downloadingProject", "blob:copy"],
  ],
])("%s", async (_case, setup, states) => {
  // Nothing is on show and the guard doesn't block in these cases, so the run passes through
  // "loadingScene" first.
  expect(await prepare(setup)).toEqual(["loadingScene", ...states]);
});

// The first case fails before any request, the others after "downloadingProject", so just the last
// state is compared.
it.each<[Setup, string]>([
  [{ isOnline: false }, "You are offline and this project has not been downloaded."],
  [{ sharedProjectId: undefined }, "No download URL candidates available for this project"],
  [{ files: { downloadProjectForViewing: fails } }, "Download failed: 404"],
])("fails with a message for %o", async (setup, message) => {
  // Keeps the expected error out of the test output and lets the test check that it was logged.
  const log = vi.spyOn(console, "error").mockImplementation(() => {});
  expect((await prepare(setup)).at(-1)).toBe(message);
  expect(log).toHaveBeenCalledOnce();
});

it("shows a download although the platform doesn't answer", async () => {
  vi.useFakeTimers();
  // A promise that never settles, so nothing but the time limit can end the check.
  const files = { localArchiveMissingSnapshotCustomizers: () => new Promise<boolean>(() => {}) };
  const states = prepare({ ...DOWNLOADED, files });
  // Ten seconds pass the limit of 8000 ms, at which the race in `lacksCustomizers` resolves to
  // false. The async variant also lets pending promises run, which the run needs to reach its
  // timer.
  await vi.advanceTimersByTimeAsync(10_000);
  expect(await states).toEqual(["loadingScene", "local:old"]);
});

it("leaves the scene on show alone when the network goes or its download completes", async () => {
  // Leaves "blob:copy" in the cache, as a first visit would.
  await prepare({});
  // A current URL ends the run before its first state, hence the empty list rather than
  // "loadingScene".
  expect(await prepare({ currentUrl: "blob:copy", isOnline: false })).toEqual([]);
  expect(await prepare({ currentUrl: "blob:copy", ...DOWNLOADED })).toEqual([]);
  expect(await prepare({ currentUrl: "local:old", ...DOWNLOADED })).toEqual([]);
  temporaryCopyCache.release("p"); // as the screen does once the download is complete
  expect(await prepare({ currentUrl: "blob:copy", ...DOWNLOADED, isOnline: false })).toEqual([]);
});

it("releases the copy that arrives for a superseded run", async () => {
  const revoke = vi.spyOn(URL, "revokeObjectURL");
  const run = new AbortController();
  const downloadProjectForViewing = async () => {
    // Aborts while the download is under way, yet the download still succeeds. The run must then
    // free the URL itself, since it doesn't enter the cache.
    run.abort();
    return "blob:late";
  };
  const states = await prepare({ signal: run.signal, files: { downloadProjectForViewing } });
  // Neither "showing" nor "failed" follows, because an aborted run ends silently.
  expect(states).toEqual(["loadingScene", "downloadingProject"]);
  expect(revoke).toHaveBeenCalledWith("blob:late");
  expect(temporaryCopyCache.get("p")).toBeUndefined();
});

it("pauses a project that keeps ending the page, for two minutes from the first attempt", async () => {
  const storage = new Map<string, string>();
  vi.stubGlobal("localStorage", {
    getItem: (key: string) => storage.get(key) ?? null,
    setItem: (key: string, value: string) => storage.set(key, value),
    removeItem: (key: string) => storage.delete(key),
  });
  // Being offline skips the archive checks, so the outcome depends on the guard alone. Without
  // fake timers, `setSystemTime` changes just the date.
  const openAt = async (seconds: number) => {
    vi.setSystemTime(seconds * 1000);
    return (await prepare({ ...DOWNLOADED, isOnline: false })).at(-1);
  };
  const outcomes = [];
  // The runs go one after another because each builds on the stored count. The attempts at 0 and
  // 50 s count 1 and 2, and the one at 100 s reaches the limit of 3. At 120 s the window, whose
  // end is inclusive, still holds; at 121 s it has expired and the count starts again at 1.
  for (const seconds of [0, 50, 100, 120, 121, 122]) outcomes.push(await openAt(seconds));
  expect(outcomes).toEqual([
    "local:old",
    "local:old",
    "blocked at 3",
    "blocked at 3",
    "local:old",
    "local:old",
  ]);
  // Without this, the attempt at 123 s would be the third since 121 s and would be blocked.
  clearViewerCrashGuard("p");
  expect(await openAt(123)).toBe("local:old");
});
