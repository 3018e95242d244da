/*
 * Tests project loading from the nodes and binaries of a platform to the finished library. Most
 * tests build and save a source project, serve its payload through a fake fetch that can fail
 * chosen requests, and compare the loaded library or the loader's outcome with what was saved.
 * They cover retries, stalled connections, aborts, missing nodes, linked data sets and the default
 * environment. Where timing matters, a test holds the resolver or the abort controller itself and
 * so decides when an answer or a timeout comes.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { resourcesNodeToNodeInfo } from "../api/records/conversions";
import type { NodeInfo } from "../api/records/nodeInfo";
import { fakeFetch } from "../api/testing/fakeFetch";
import { fetchDatasetFromLink } from "../expressions/dataSet";
import { HDRImage } from "../materials/environment/hdrImage";
import type { MaterialPBR } from "../materials/materialPbr";
import { EmptyObject } from "../scene/groups/emptyObject";
import { fetchBinaryWithRetry } from "./load/fetchProjectBinaries";
import { QeltImportType } from "./load/importType";
import type { ProjectPayload } from "./projectPayload";
import { describeScene } from "./testing/describeScene";
import { buildEveryKind, makeMaterial, makeMesh, makeTexture } from "./testing/everyKind";
import { TestProject } from "./testing/testProject";

const { WITH_ADDING_TO_LIBRARY } = QeltImportType;

/** The nodes as the platform sends them, and its storage. `fail` may respond with a status instead. */
function publish(
  { nodes, binaries }: ProjectPayload,
  fail: (hash: string, request: number) => number | false = () => false,
) {
  const requests = fakeFetch(({ url }, index) => {
    // Cuts everything up to the last slash and everything from the question mark on, so
    // "files/abc?signed" becomes "abc", the name under which the binary was saved.
    const hash = url.replace(/.*\/|\?.*/g, "");
    const status = fail(hash, index);
    // Any falsy status, be it false, 0 or NaN, means a normal answer. A name that no binary has
    // gets an empty body with a successful status.
    return status
      ? new Response("", { status })
      : new Response(binaries.find(({ name }) => name === hash)?.blob);
  });
  // Each call clones the nodes, so a test can load the same payload several times without one
  // load's changes reaching the next.
  const getNodes = () =>
    structuredClone(nodes).map(
      ({
        id,
        name,
        category,
        data,
        binaryDependencies,
        nodeDependencies,
        referenceDependencies,
        instanceId,
      }) =>
        resourcesNodeToNodeInfo({
          id,
          name,
          category,
          description: "",
          data: { ...data, nodeDependencies, referenceDependencies, instanceId },
          binaries: binaryDependencies.map((hash) => `https://cloudfront.test/${hash}?signed`),
        }),
    );
  return { requests, getNodes };
}

async function load(nodes: NodeInfo[], project = new TestProject(), signal?: AbortSignal) {
  const rootId = nodes.find(({ type }) => type === "project")?.id ?? "";
  const graph = { nodes, rootNodes: [rootId] };
  // An aborted load rejects here, so its caller gets no outcome.
  await project.loader.progressiveLoad(WITH_ADDING_TO_LIBRARY, rootId, graph, { signal });
  return { project, outcome: project.loader.getLastLoadOutcome() };
}

/** The waits between attempts, which then pass at once. */
function skipWaits(): number[] {
  const waits: number[] = [];
  // Kept before the spy is installed, since the mock would otherwise call itself.
  const wait = setTimeout;
  vi.spyOn(globalThis, "setTimeout").mockImplementation(((callback: () => void, ms: number) => {
    // 250 ms is the shortest wait between attempts. Shorter timers run at once as well, but are
    // not recorded.
    if (ms >= 250) waits.push(ms);
    return wait(callback, 0);
  }) as typeof setTimeout);
  return waits;
}

function buildTable(): TestProject {
  const project = new TestProject();
  // The inner `add` runs first, as an argument, so the room exists when the table is put into it.
  // Note the names: "Oak" is the material and "oak" its texture.
  project.add(
    makeMesh(makeMaterial("Oak", makeTexture("oak"))),
    "Table",
    project.add(new EmptyObject(), "Room"),
  );
  return project;
}

beforeEach(() => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
});
afterEach(() => vi.restoreAllMocks());

it("loads a project from the platform, with one request for each binary and none for cached textures", async () => {
  const source = buildEveryKind();
  const payload = await source.save();
  // Described before anything is loaded, as the measure for the loaded library.
  const saved = describeScene(source.library);
  const { requests, getNodes } = publish(payload);
  const { project, outcome } = await load(getNodes());
  expect(describeScene(project.library)).toEqual(saved);
  // The dropped dependency is expected: the root node lists the source's camera, for which the
  // load finds no node.
  expect(outcome).toMatchObject({
    failures: [],
    loadHealReport: null,
    droppedNodeDependencies: [{ nodeId: payload.rootNodes[0], missingDepIds: [source.camera.databaseId] }],
  });
  const hashes = new Set(payload.binaries.map(({ name }) => name));
  expect(new Set(outcome?.fetchedBinaryIds)).toEqual(hashes);
  // `splice(0)` hands over the recorded requests and empties the list, so that the second load is
  // counted from zero.
  expect(requests.splice(0)).toHaveLength(hashes.size);

  project.library.clearLibraryData();
  await load(getNodes(), project);
  // Three requests fewer than before, although the library was emptied: the image cache outlives
  // `clearLibraryData`.
  expect(requests).toHaveLength(hashes.size - 3);
  expect(project.library.textures.getAll()).toHaveLength(4);
});

// Each row has the statuses answered in turn, the waits expected between attempts, the reported
// failures and the number of removed binaries. A 404 is retried like a 503, after 250, 1000 and
// 2000 ms, but in the end it counts as a removal from both nodes and not as a failure. A 400 is
// not retried. In the last row the 0 stands for success, so one wait is enough.
it.each([
  [[404, 404, 404, 404], [250, 1000, 2000], [], 2],
  [[503, 503, 503, 503], [250, 1000, 2000], [{ status: 503, attempts: 4 }], 0],
  [[400], [], [{ status: 400, attempts: 1 }], 0],
  [[503, 0], [250], [], 0],
])("handles an image of two nodes whose requests get %j", async (statuses, waits, failures, removed) => {
  const payload = await buildEveryKind().save();
  const [image] = payload.nodes.find(({ name }) => name === "wood")?.binaryDependencies ?? [];
  const left = [...statuses];
  // Only requests for the chosen image use up the statuses. Once none are left, NaN lets the image
  // be served.
  const { getNodes } = publish(payload, (hash) => hash === image && (left.shift() ?? Number.NaN));
  const waited = skipWaits();
  const { project, outcome } = await load(getNodes());
  // An empty `left` shows that every listed status was used, and the exact waits show that there
  // were no further attempts.
  expect([left, waited]).toEqual([[], waits]);
  expect(outcome?.failures).toMatchObject(failures);
  expect(outcome?.loadHealReport?.removedBinaries ?? []).toHaveLength(removed);
  // Whatever becomes of the image, the material that uses it has to survive.
  expect(project.get("Chair").getActiveMaterial()?.getName()).toBe("Wood");
});

describe("on a slow connection", () => {
  // One controller for each timeout that the code under test has asked for and that has not been
  // expired yet.
  let limits: AbortController[];
  /** The content of the first answer. Another begins only once `answerSecond` is called. */
  let first: ReadableStreamDefaultController;
  let answerSecond: (response: Response) => void;

  /** Requests two binaries, of which the first has begun to arrive. */
  async function fetchBinaries() {
    limits = [];
    // Replaces real timeouts by signals that fire only when `expire` is called.
    vi.spyOn(AbortSignal, "timeout").mockImplementation(() => {
      const limit = new AbortController();
      limits.push(limit);
      return limit.signal;
    });
    // The stream's constructor calls this at once, so `first` is set before any request is made.
    const start = (controller: ReadableStreamDefaultController) => {
      first = controller;
    };
    const second = new Promise<Response>((resolve) => {
      answerSecond = resolve;
    });
    const answers = [new Response(new ReadableStream({ start })), second];
    // The first two requests get the prepared answers. Any further one is a repetition and gets
    // the five bytes of "again".
    const requests = fakeFetch((_, index) => answers[index] ?? new Response("again"));
    const binaries = ["a", "b"].map((id) => fetchBinaryWithRetry(`https://files.test/${id}`, id));
    // Goes on only when both requests have their time limit, as `expire` would otherwise miss one.
    await expect.poll(() => limits.length).toBeGreaterThan(1);
    // The promise is wrapped in an object because an async function would wait for a promise
    // returned directly, and the binaries can't arrive before the test acts.
    return { requests, sizes: Promise.all(binaries).then((all) => all.map((bytes) => bytes.byteLength)) };
  }

  /** Lets the time of everything that still waits run out. */
  function expire(): void {
    // The list is emptied before the first abort, so limits that are set in response are collected
    // anew.
    for (const limit of limits.splice(0)) limit.abort(new Error("too late"));
  }

  it("lets a binary wait for others that are still arriving", async () => {
    const { requests, sizes } = await fetchBinaries();
    // In each round ten bytes arrive before the time of both requests runs out. The progress of
    // the first earns a new limit for the second too, which has not been answered at all.
    for (let i = 0; i < 3; i++) {
      first.enqueue(new Uint8Array(10));
      // The stream's queue holds one chunk, so `desiredSize` is 0 while the chunk waits and 1
      // again once it has been read. Expiring earlier would look like a stall.
      await expect.poll(() => first.desiredSize).toBe(1);
      expire();
      await expect.poll(() => limits).toHaveLength(2);
    }
    first.close();
    answerSecond(new Response("b"));
    // Three chunks of ten bytes, and the single byte of "b". Two requests in total mean that
    // neither was started again.
    expect(await sizes).toEqual([30, 1]);
    expect(requests).toHaveLength(2);
  });

  it("requests a binary again that has stalled, and those that waited for it", async () => {
    const { requests, sizes } = await fetchBinaries();
    first.enqueue(new Uint8Array(10));
    await expect.poll(() => first.desiredSize).toBe(1);
    // Bytes have arrived since the limits were set, so this expiry only renews them.
    expire();
    await expect.poll(() => limits).toHaveLength(2);
    // Nothing has arrived since the last expiry, so now both are requested again. That makes four
    // requests, and both results are the five bytes of "again".
    expire();
    expect(await sizes).toEqual([5, 5]);
    expect(requests).toHaveLength(4);
    expect(requests[1].init.signal?.aborted).toBe(true); // or it would keep one of the browser's few connections
  });
});

it("reads no page from the browser's cache, which may have come for the visitor's cookies", async () => {
  const requests = fakeFetch(() => new Response("1"));
  // The path is a string of 40 hexadecimal digits, which has the look of a content hash.
  const [file, account] = [`/${"a9".repeat(20)}`, "https://shop.example/account"];
  for (const url of [account, `${account}#${file}`, `https://shop.example${file}?v=1`])
    await fetchBinaryWithRetry(url, "table");
  await fetchDatasetFromLink(account);
  // Only the third address, whose path itself is the hash, may use the cache. The same hash behind
  // a "#" is not part of the path and doesn't count, and the data set's link is treated like any
  // other page.
  expect(requests.map(({ init }) => init.cache)).toEqual(["no-store", "no-store", "default", "no-store"]);
});

it("ends the requests of a load that is aborted", async () => {
  const payload = await buildTable().save();
  const scene = new AbortController();
  // The first request to be answered aborts the load, and all of them get a status that would
  // normally be retried.
  const { requests, getNodes } = publish(payload, () => {
    scene.abort();
    return 503;
  });
  const waits = skipWaits();
  await expect(load(getNodes(), new TestProject(), scene.signal)).rejects.toThrow("aborted");
  // One request for each binary and no waits: the abort prevents every further attempt.
  expect([requests.length, waits]).toEqual([payload.binaries.length, []]);
  expect(requests.every(({ init }) => init.signal?.aborted)).toBe(true);
});

it("keeps the background image when the environment's own binary is gone", async () => {
  const payload = await buildEveryKind().save();
  const [hdr] = payload.nodes.find(({ category }) => category === "environment")?.binaryDependencies ?? [];
  skipWaits();
  // Only the environment's first binary is refused. The background image has a binary of its own
  // and is still served.
  const { project } = await load(publish(payload, (hash) => hash === hdr && 403).getNodes());
  const { imageOptions, hdrOptions } = project.library.rendererSettings.background;
  expect([imageOptions.image?.getName(), hdrOptions.hdrImage]).toEqual(["backdrop", null]);
});

it("replaces missing nodes by placeholders of their kinds, unless history has them", async () => {
  const { getNodes } = publish(await buildTable().save());
  // Takes away the node but not the references to its id, which is what the load has to repair.
  const without = (name: string) => getNodes().filter((node) => node.name !== name);
  const materialOf = ({ project }: { project: TestProject }) =>
    project.get("Table").getActiveMaterial() as MaterialPBR;
  expect((await load(without("Table"))).project.outline()).toBe("Room([recovered placeholder])");
  expect(materialOf(await load(without("oak"))).colorConfig.texture?.getName()).toBe("recovered texture");

  const failing = new TestProject();
  // Stands for a history that can't be reached. The load has to go on with a placeholder and
  // report the error as a problem instead of rejecting.
  failing.loader.restoreMissingNodesCb = () => Promise.reject(new Error("offline"));
  const healed = await load(without("Oak"), failing);
  // The placeholder takes over the id of the missing node, so this id also serves below to check
  // what was restored.
  const { databaseId, name } = {
    databaseId: materialOf(healed).databaseId,
    name: materialOf(healed).getName(),
  };
  expect(name).toBe("[recovered material]");
  expect(healed.outcome?.loadHealReport).toMatchObject({
    standInNodeIds: [databaseId],
    standInMaterialNodeIds: [databaseId],
  });
  expect(failing.problems).toMatchObject([{ data: { missingIdsCount: "1", error: "Error: offline" } }]);

  const restoring = new TestProject();
  // This history returns the very nodes it is asked for, so the real material comes back and no
  // placeholder is listed.
  restoring.loader.restoreMissingNodesCb = async (_, ids) => getNodes().filter(({ id }) => ids.includes(id));
  const restored = await load(without("Oak"), restoring);
  expect(materialOf(restored).getName()).toBe("Oak");
  expect(restored.outcome?.loadHealReport).toMatchObject({
    standInNodeIds: [],
    restoredNodeIds: [databaseId],
  });
});

it("reads a linked data set from its link", async () => {
  const source = buildEveryKind();
  source.library.dataSetLibrary.getAll()[0].setLink("https://sheets.test/table");
  const payload = await source.save();
  // The name equals the last part of the link, by which the fake server finds the content.
  payload.binaries.push({ name: "table", blob: new Blob(["1,x\n2,y"]) });
  const { project } = await load(publish(payload).getNodes());
  // The text has the rows "1,x" and "2,y", while the data is held by columns, with numeric cells
  // turned into numbers.
  expect(project.library.dataSetLibrary.getAll()[0].getData()).toEqual([
    [1, 2],
    ["x", "y"],
  ]);
});

it.each([
  [
    "answers",
    (giveUp: () => void) => {
      // The time runs out as soon as the request is made, and the answer never comes.
      giveUp();
      return new Promise<Response>(() => {});
    },
  ],
  [
    "ends its answer",
    async (giveUp: () => void) =>
      new Response(new ReadableStream({ pull: () => giveUp() }, { highWaterMark: 0 })),
  ],
])("opens without a linked data set whose server never %s", async (_, answer) => {
  const source = buildEveryKind();
  source.library.dataSetLibrary.getAll()[0].setLink("https://sheets.test/table");
  const { getNodes } = publish(await source.save());
  const limit = new AbortController();
  // This mock and the next apply to one call each, so the data set's request has to be the first
  // to use them. Later calls get what was in place before.
  vi.spyOn(AbortSignal, "timeout").mockReturnValueOnce(limit.signal);
  vi.spyOn(globalThis, "fetch").mockImplementationOnce(() =>
    answer(() => limit.abort(new Error("too late"))),
  );
  const { project } = await load(getNodes());
  // The data set is left out, while the rest of the project loads as usual.
  expect(project.library.dataSetLibrary.getAll()).toEqual([]);
  expect(project.get("Chair").getActiveMaterial()?.getName()).toBe("Wood");
});

it("preloads a project into stored form, or not at all", async () => {
  const payload = await buildTable().save();
  let isDown = false;
  // `isDown` is read at each request, so the same payload can be served first and refused later.
  const { getNodes } = publish(payload, () => isDown && 400);
  const preload = () =>
    new TestProject().loader.preload({ nodes: getNodes(), rootNodes: payload.rootNodes }, "id");
  // The nodes go in with addresses of their binaries and must come out with the stored names, as
  // in the saved payload.
  expect((await preload()).nodes).toMatchObject(
    payload.nodes.map(({ id, binaryDependencies }) => ({ id, binaryDependencies })),
  );
  isDown = true;
  // Both binaries of the table project are refused. A 400 is not retried, so no waits have to be
  // skipped.
  await expect(preload()).rejects.toThrow("Failed to load 2 binaries required for preload");
});

it("turns the link of an older button into an interaction, and drops retired lights quietly", async () => {
  const source = buildEveryKind();
  const project = await TestProject.open(
    await source.pack(({ nodes }) => {
      // Returns the node's own data object and not a copy, so the assignments below change what
      // gets packed.
      const dataOf = (type: string) => nodes.find(({ data }) => data.type === type)?.data ?? {};
      Object.assign(dataOf("BUTTON"), {
        name: "Buy",
        settings: { href: "https://shop.test", appendParameters: true },
      });
      // The type is changed in the payload because the source project holds a point light.
      dataOf("POINT_LIGHT").type = "HEMISPHERE_LIGHT";
    }),
  );
  const interaction = project.library.interactions.getByName("Buy Open link");
  expect(interaction?.getTriggers()[0].object.data).toBe(project.library.uiLibrary.getByName("Buy"));
  expect(interaction?.getActions()[0].additionalData).toMatchObject({
    link: "https://shop.test",
    appendParams: true,
    currentProject: false,
  });
  // Exactly one top-level object is gone, the light, and the empty list of problems shows that it
  // went without a report.
  expect(project.library.getAll()).toHaveLength(source.library.getAll().length - 1);
  expect(project.problems).toEqual([]);
});

describe("the default environment", () => {
  async function openTable({ hasBackground = true, source = buildTable() } = {}) {
    const { getNodes } = publish(await buildEveryKind().save());
    // A colour that is easy to recognise, so that a test can tell whether the project's background
    // was kept.
    source.library.rendererSettings.background.setColorFromString("#123456");
    const archive = await source.pack((payload) => {
      if (!hasBackground) payload.nodes = payload.nodes.filter(({ category }) => category !== "environment");
    });
    const project = new TestProject();
    const onFailed = vi.fn();
    project.loader.sigEnvironmentFailed.connect(onFailed);
    let arrive = () => {};
    const environment = getNodes().find(({ type }) => type === "environment") ?? null;
    // The answer is held back until the test calls `arrive`, which leaves room for changes while
    // the environment is still loading.
    project.fetchDefaultEnv = () =>
      new Promise((resolve) => {
        arrive = () => resolve(environment);
      });
    await project.import(archive);
    // `arrive` is read at this point, so the loader must have asked for the environment before
    // `import` resolves. Otherwise the test would get the function that does nothing.
    return { project, arrive, onFailed, background: project.library.rendererSettings.background };
  }

  it("lights a scene that has none, and leaves its background", async () => {
    const { arrive, background } = await openTable();
    arrive();
    await expect.poll(() => background.hdrOptions.hdrImage).not.toBeNull();
    expect(background.getColorAsHexString()).toBe("#123456");
  });

  it("takes the place of an image that can't be read", async () => {
    const source = buildTable();
    // Eight zero bytes are no image, and their number identifies the project's own data at the end
    // of the test.
    source.library.rendererSettings.background.hdrOptions.hdrImage = new HDRImage(new Uint8Array(8));
    const { arrive, background, onFailed } = await openTable({ source });
    // The failure has to be signalled before the default arrives, so the two steps are checked in
    // this order.
    await expect.poll(() => onFailed.mock.calls).toHaveLength(1);
    arrive();
    await expect.poll(() => background.hdrOptions.hdrImage?.isLoaded()).toBe(true);
    expect(await background.hdrOptions.hdrImage?.loadProcessed()).not.toBeNull();
    // A save keeps the project's own.
    expect(background.hdrOptions.hdrImage?.getBlob().size).toBe(8);
  });

  it("leaves the background that was chosen while it loaded", async () => {
    const { arrive, background } = await openTable({ hasBackground: false });
    // Comes after the import but before the environment, like a choice made by the user in
    // between.
    background.setColorFromString("#ff0000");
    arrive();
    await expect.poll(() => background.hdrOptions.hdrImage).not.toBeNull();
    expect(background.getColorAsHexString()).toBe("#ff0000");
  });

  it("leaves the environment that was chosen while it loaded", async () => {
    const { project, arrive, background } = await openTable();
    background.copy(buildEveryKind().library.rendererSettings.background);
    background.hdrOptions.name = "own";
    // Connected before `arrive` is called, so that the signal can't be missed.
    const loaded = new Promise<void>((resolve) => project.loader.sigLoaded.connect(resolve));
    arrive();
    await loaded;
    await new Promise((resolve) => setTimeout(resolve)); // what is loaded would be used within the turn
    expect(background.hdrOptions.name).toBe("own");
  });

  it("stays out of a project that was opened meanwhile", async () => {
    const { project, arrive, background } = await openTable();
    const other = buildEveryKind();
    other.library.rendererSettings.background.hdrOptions.name = "own";
    // The second import begins while the first project's request for the environment is still
    // open, and `arrive` then answers that old request.
    await project.import(await other.pack());
    arrive();
    // Nothing signals that an environment was ignored, so the test gives it some time to be
    // wrongly applied.
    await new Promise((resolve) => setTimeout(resolve, 100));
    expect(background.hdrOptions.name).toBe("own");
  });
});

describe("the next project gets nothing of the one before", () => {
  /** Before variables existed, an event carried a value. */
  const sendEventValue = ({ nodes }: ProjectPayload) => {
    // Finds the live list of actions in the payload, so the change to the sending action below is
    // packed with it.
    const actions = nodes.find(({ name }) => name === "On click")?.data.actions as { type: string }[];
    Object.assign(actions.find(({ type }) => type === "SEND_EVENT") ?? {}, {
      version: 1,
      additionalData: { eventValue: 5 },
    });
  };

  it.each(["a new library", "the same library, emptied"])("in %s", async (where) => {
    const [full, plain] = [await buildEveryKind().pack(sendEventValue), await buildTable().pack()];
    // The reference: the plain project loaded where nothing came before it.
    const alone = await TestProject.open(plain);
    const [expected, expectedArchive] = [describeScene(alone.library), await alone.pack()];

    const first = await TestProject.open(full);
    // Makes sure that the first project really leaves variables behind, without which the
    // comparison would prove little.
    expect(first.library.variableLibrary.getAll().map((variable) => variable.getName())).toEqual([
      "width",
      "opened",
    ]);
    // A save may leave traces too, so one is made before the library is emptied.
    await first.save();
    first.library.clearLibraryData();
    const next = where === "a new library" ? new TestProject() : first;
    await next.load(plain);
    expect(describeScene(next.library)).toEqual(expected);
    // Comparing the archives as well finds leftovers that the description of the scene would not
    // show.
    expect(await next.pack()).toEqual(expectedArchive);
  });
});
