import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, it } from "vitest";
import {
  type DamageSource,
  damageArchive,
  MEDIA,
  MODELS,
  PROJECTS,
} from "../engine/loading/testing/damage/damageSources";
import { EndablePage } from "./damage/endablePage";

/** `VITE_DAMAGE_MINUTES` makes the long run, and `VITE_DAMAGE_SEED` names its first seed. */
const { VITE_DAMAGE_MINUTES = 0, VITE_DAMAGE_SEED = 0, VITE_DAMAGE_RUNS = 8 } = process.env;
/** More than the CAD kernel gets for a file. WebGL may run in software, on a busy machine. */
const TIME_LIMIT_MS = 180_000;
/** A page keeps some memory of every file. */
const RUNS_PER_PAGE = 40;

const FOLDER = join(import.meta.dirname, "../.cache/damage");
let page: EndablePage;

beforeAll(async () => {
  page = await EndablePage.open(join(FOLDER, "page"));
});
afterAll(() => page.close());

/** Resolves with what went wrong, if anything. */
async function openDamaged(file: File): Promise<string | null> {
  page.files.set("damaged", new Uint8Array(await file.arrayBuffer()));
  const failure = await page.call(TIME_LIMIT_MS, "useFile", "/files/damaged", file.name).then(
    () => null,
    (error) => String(error.stack),
  );
  return failure ?? page.errors[0] ?? null;
}

it("a viewer refuses a damaged file with a message, or draws, saves and exports it", {
  timeout: 0,
}, async () => {
  const everything = damageArchive("everything", async () => {
    const url = await page.call(10 * TIME_LIMIT_MS, "packEverything");
    return Buffer.from(url.slice(url.indexOf(",") + 1), "base64");
  });
  const kinds: readonly (readonly DamageSource[])[] = [[everything], PROJECTS, MODELS, MEDIA];
  const end = Date.now() + 60_000 * Number(VITE_DAMAGE_MINUTES);
  const first = Number(VITE_DAMAGE_SEED);
  const failures: string[] = [];
  let seed = first;
  for (; Date.now() < end || seed < first + Number(VITE_DAMAGE_RUNS); seed++) {
    const sources = kinds[seed % kinds.length];
    const { file, damage } = await sources[Math.floor(seed / kinds.length) % sources.length](seed);
    if (seed % RUNS_PER_PAGE === 0) await page.end();
    const failure = await openDamaged(file);
    if (failure === null) continue;
    const report = `Seed ${seed}: ${damage}\n${failure}`;
    failures.push(report);
    console.log(report);
    mkdirSync(FOLDER, { recursive: true });
    writeFileSync(join(FOLDER, `${seed}-${file.name}`), new Uint8Array(await file.arrayBuffer()));
  }
  expect(failures, `of the seeds ${first} to ${seed - 1}`).toEqual([]);
});
