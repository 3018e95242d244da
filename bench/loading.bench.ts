/*
 * Measures how saving and loading grow with the number of nodes, and how loading large geometry
 * compares with merely inflating its bytes. Projects are packed into archives in memory, and the
 * saves have to run first because the loads read what they leave behind. Each load is split into
 * reading, decoding and building, and also yields the longest time that the event loop was
 * blocked. A last measurement repeats the decoding in a real browser page.
 */
import { monitorEventLoopDelay } from "node:perf_hooks";
import { inflateRaw } from "pako";
import { Vector3 } from "../engine/core/math";
import { UUIDProcessing } from "../engine/loading/archive/processProjectUUIDs";
import { readProjectArchive } from "../engine/loading/archive/readProjectArchive";
import { QeltImportType } from "../engine/loading/load/importType";
import { makeMaterial, makeMesh } from "../engine/loading/testing/everyKind";
import { TestProject } from "../engine/loading/testing/testProject";
import { EmptyObject } from "../engine/scene/groups/emptyObject";
import { BufferObject } from "../engine/scene/meshes/bufferObject";
import { DataDeserializerHelper } from "../engine/serialization/data/dataDeserializerHelper";
import { readZipEntries, readZipEntry } from "../shared/qelt3/zipReader";
import type * as LoadingPage from "./pages/loadingPage";
import { openPage, withBrowser } from "./support/browser";
import { bundlePage } from "./support/bundlePage";
import { buildTerrains } from "./support/terrains";

/**
 * Exists only for the type checker. The bundled script defines the global inside the page, where
 * the callback of evaluate runs.
 */
declare const loadingPage: typeof LoadingPage;

type Archive = Uint8Array<ArrayBuffer>;
type Report = (name: string, value: string) => void;

/** Rounds differ by a tenth, depending on when a full garbage collection falls. */
const ROUNDS = 7;

/** Top-level groups of twenty nodes: the group, a material, and meshes that share a geometry. */
function buildNodes(count: number): TestProject {
  const project = new TestProject();
  const geometry = makeMesh().getGeometry();
  // One group, one material and 18 meshes make 20, so a count of 10,000 gives 500 groups with
  // 9,000 meshes.
  for (let i = 0; i < count; i += 20) {
    const group = new EmptyObject();
    const material = makeMaterial(`Material ${i}`);
    for (let j = 0; j < 18; j++) {
      const mesh = new BufferObject(geometry);
      mesh.setActiveMaterial(null, material);
      mesh.setPosition(new Vector3(i, j, 0));
      group.setChild(mesh);
    }
    project.add(group, `Group ${i}`);
  }
  return project;
}

async function time(work: () => unknown): Promise<number> {
  // Clears earlier garbage before the clock starts. Without --expose-gc there is no such function
  // and the step is skipped.
  globalThis.gc?.();
  const start = performance.now();
  await work();
  return performance.now() - start;
}

/** Opens an archive as the viewer does. Decoding is the part of the load that is spent on geometry streams. */
async function load(archive: Archive) {
  const { loader } = new TestProject();
  const { deserializeGeometry } = DataDeserializerHelper.prototype;
  let [reading, decoding] = [0, 0];
  // Wraps the method on the prototype, so that it catches every helper that the loader creates.
  // The original is put back below, or the next load would wrap the wrapper and count its time
  // too.
  DataDeserializerHelper.prototype.deserializeGeometry = function (...args) {
    const start = performance.now();
    const result = deserializeGeometry.apply(this, args);
    decoding += performance.now() - start;
    return result;
  };
  const delays = monitorEventLoopDelay({ resolution: 1 });
  const total = await time(async () => {
    // Enabled only here, after the garbage collection in time, which would otherwise count as a
    // block.
    delays.enable();
    const start = performance.now();
    const graph = await readProjectArchive(archive, UUIDProcessing.RECREATE_IMPORT);
    reading = performance.now() - start;
    await loader.synchronousLoad(QeltImportType.WITH_ADDING_TO_LIBRARY, graph.rootNodes[0], graph);
  });
  // The monitor notes a delay when its timer next fires, so a block at the very end of the load
  // needs this pause to be recorded.
  await new Promise((resolve) => setTimeout(resolve, 5));
  delays.disable();
  DataDeserializerHelper.prototype.deserializeGeometry = deserializeGeometry;
  // Building is what remains of the total, which holds as long as no geometry is decoded while the
  // archive is being read. The monitor counts in nanoseconds, hence the division by a million.
  return { total, reading, decoding, building: total - reading - decoding, blocked: delays.max / 1e6 };
}

/** Every entry of the archive, and the stream inside every binary. */
async function inflateAlone(archive: Archive): Promise<void> {
  for (const entry of (await readZipEntries(archive)).values()) {
    const bytes = await readZipEntry(archive, entry);
    // The binaries are deflated streams in themselves, so they need a second step after the entry
    // has been read from the archive.
    if (entry.name.startsWith("binaries/")) inflateRaw(bytes);
  }
}

/** The fastest round of each of two measures, which take turns. */
async function compare<Result extends { total: number }>(
  ...measures: (() => Promise<Result>)[]
): Promise<Result[]> {
  const best: Result[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    for (const [i, measure] of measures.entries()) {
      const result = await measure();
      // Keeps the whole result of the fastest round rather than the smallest of each part, so that
      // the parts still add up to the total.
      if (!best[i] || result.total < best[i].total) best[i] = result;
    }
  }
  return best;
}

function reportSplit(report: Report, name: string, result: Awaited<ReturnType<typeof load>>): void {
  for (const part of ["reading", "decoding", "building"] as const)
    report(`${name}, ${part}`, `${result[part].toFixed(0)} ms`);
  report(`${name}, longest block of the page`, `${result.blocked.toFixed(0)} ms`);
}

export async function run(report: Report): Promise<void> {
  const archives: Archive[] = [];
  // The project is built anew in each round but outside the measured time. The archive of the last
  // round is the one that stays.
  const save = (count: number, i: number) => async () => {
    const project = buildNodes(count);
    return {
      total: await time(async () => {
        archives[i] = await project.pack();
      }),
    };
  };
  const saves = await compare(save(10_000, 0), save(20_000, 1));
  const loads = await compare(...archives.map((archive) => () => load(archive)));
  // Twice the nodes should take about twice the time, so a ratio well above 2 means that the cost
  // grows faster than the scene.
  report("load 20,000 nodes against 10,000", (loads[1].total / loads[0].total).toFixed(2));
  reportSplit(report, "load 20,000 nodes", loads[1]);
  report("save 20,000 nodes against 10,000", (saves[1].total / saves[0].total).toFixed(2));
  report("save 20,000 nodes", `${saves[1].total.toFixed(0)} ms`);

  const terrain = await buildTerrains().pack();
  const [whole] = await compare(() => load(terrain));
  const [alone] = await compare(async () => ({ total: await time(() => inflateAlone(terrain)) }));
  report("load 1,000,000 triangles against inflating alone", (whole.total / alone.total).toFixed(2));
  reportSplit(report, "load 1,000,000 triangles", whole);

  // In a page, which inflates large meshes in workers.
  const script = await bundlePage("loadingPage");
  // Lets code in the page call gc, which a browser doesn't offer by default.
  await withBrowser(["--js-flags=--expose-gc"], async (browser) => {
    const page = await openPage(browser, { script });
    const ratio = await page.evaluate(() => loadingPage.compareDecoding());
    report(
      "load 1,000,000 triangles, decoding: against the machine's native inflater alone",
      ratio.toFixed(2),
    );
  });
}
