/*
 * Turns seeds into damaged files for the random tests, from built samples, sample projects and an
 * optional folder of models. The lists of sources are put together when the module loads, but
 * reading and damaging wait until a source is called with a seed. Projects are damaged by an
 * archive mutator that is kept between seeds, models as plain bytes that are fetched anew for each
 * seed. Randomness comes from the seed alone, so the number in a failed test is enough to make its
 * file again.
 */
import { zipSync } from "fflate";
import { MersenneTwister } from "../../../core/math/mersenneTwister";
import { TestFbx } from "../../../import/testing/testFbx";
import { TestGltf } from "../../../import/testing/testGltf";
import { createStl } from "../../../import/testing/testStl";
import { buildEveryKind } from "../everyKind";
import { ArchiveMutator, damageBytes, pickByteDamage } from "./archiveMutator";
import { growBytes } from "./growBytes";

/** What one seed makes of a source. */
export interface DamagedFile {
  readonly file: File;
  /**
   * The label or file name, then one line for each step of damage in the order in which it was
   * picked.
   */
  readonly damage: string;
}

/** Damages copies of one project or model. Equal seeds give equal files. */
export type DamageSource = (seed: number) => Promise<DamagedFile>;

const MUTATIONS_PER_ARCHIVE = 10;
/** What models refer to. Another model in the archive would be opened in place of the damaged one. */
const COMPANION = /\.(mtl|bin|png|jpe?g|webp)$/i;
/** Larger samples would only slow the runs down. */
const MAX_SAMPLE_SIZE = 2 ** 20;

const { readdirSync, readFileSync } = process.getBuiltinModule("node:fs");
const ROOT = new URL("../../../../", import.meta.url);
const readRepoFile = (path: string) => readFileSync(new URL(path, ROOT));

/** The mutator is made for the first seed. */
export function damageArchive(label: string, read: () => Promise<Uint8Array> | Uint8Array): DamageSource {
  // The promise is kept rather than the mutator, so that seeds that run at the same time share one
  // reading of the archive. Sharing is harmless because the mutator applies damage to copies.
  let made: Promise<ArchiveMutator> | undefined;
  return async (seed) => {
    made ??= Promise.resolve(read()).then((archive) => new ArchiveMutator(archive));
    const mutator = await made;
    const mutations = mutator.pick(seed, MUTATIONS_PER_ARCHIVE);
    return {
      file: new File([mutator.apply(mutations)], "damaged.qelt3"),
      damage: [label, ...mutations.map((mutation) => mutator.describe(mutation))].join("\n"),
    };
  };
}

/** A file with those that it refers to comes in an archive. */
function damageModel(name: string, read: () => Promise<Uint8Array> | Uint8Array, folder = ""): DamageSource {
  return async (seed) => {
    const random = new MersenneTwister(seed);
    let bytes = new Uint8Array(await read());
    // One or two steps, the second of which works on the result of the first. The order of the
    // random draws is part of what a seed means: another draw in between would change the files of
    // existing seeds.
    const steps = Array.from({ length: 1 + random.randomUInt(2) }, () => {
      const isGrown = random.random() < 0.7;
      // A number stands for growth and an object for byte damage. Noting the growth seed is enough
      // to repeat that step.
      const change = isGrown ? random.randomUInt(2 ** 30) : pickByteDamage(random);
      bytes = typeof change === "number" ? growBytes(bytes, change) : damageBytes(bytes, change);
      return typeof change === "number" ? `growth ${change}` : JSON.stringify(change);
    });
    const damage = [folder + name, ...steps].join("\n");
    const companions = folder ? listSmallFiles(folder).filter((other) => COMPANION.test(other)) : [];
    // A file that is itself a companion, such as a png, goes alone even if its folder holds
    // others. So does a model without a folder.
    if (companions.length === 0 || COMPANION.test(name)) return { file: new File([bytes], name), damage };
    const files = companions.map((other) => [other, new Uint8Array(readFileSync(folder + other))] as const);
    // The companions stay intact, and the damaged model keeps its name beside them, so that
    // references between the files still resolve.
    const archive = zipSync({ ...Object.fromEntries(files), [name]: bytes }, { level: 0 });
    return { file: new File([archive as Uint8Array<ArrayBuffer>], "damaged.zip"), damage };
  };
}

/**
 * The folder must end with a slash, since names are appended to it directly. Files of up to
 * 1,048,576 bytes pass.
 */
function listSmallFiles(folder: string): string[] {
  return readdirSync(folder, { withFileTypes: true })
    .filter((entry) => entry.isFile() && readFileSync(folder + entry.name).length <= MAX_SAMPLE_SIZE)
    .map(({ name }) => name);
}

const everyKind = damageArchive("every kind", () => buildEveryKind().pack());

/**
 * The built project comes before each sample, so half of the entries are the same source. With
 * samples a and b the list is [every kind, a, every kind, b], and seeds taken in turn hit the
 * built one at 0 and 2.
 */
export const PROJECTS: readonly DamageSource[] = readdirSync(
  new URL("localPlatform/sample/projects/", ROOT),
).flatMap((name) => [
  everyKind,
  damageArchive(name, () => readRepoFile(`localPlatform/sample/projects/${name}`)),
]);

const fbx = new TestFbx();
fbx.addMesh("Box");
const animated = new TestGltf();
animated.animate(0, "translation", [0, 1], [0, 0, 0, 1, 1, 1]);

/**
 * One face with four corners, listed as 1, 2, 4, 3 to go around the square. The a.mtl that it
 * names is not supplied, as this model has no folder.
 */
const OBJ =
  "mtllib a.mtl\nv 0 0 0\nv 1 0 0\nv 0 1 0\nv 1 1 0\nvt 0 0\nvn 0 0 1\ng a\nusemtl b\nf 1/1/1 2/1/1 4/1/1 3/1/1\n";
/**
 * The header announces three vertices and one face, and the last line is a count of 3 with its
 * indices. Damage to these numbers makes the header and the data disagree.
 */
const PLY = `ply\nformat ascii 1.0\nelement vertex 3\nproperty float x\nproperty float y\nproperty float z
element face 1\nproperty list uchar int vertex_indices\nend_header\n0 0 0\n1 0 0\n0 1 0\n3 0 1 2\n`;
/**
 * Its parts form a chain of ids: e is masked by c, c uses b, and b is filled by a. This gives
 * swapped and nested references something to work on.
 */
const SVG = `<svg xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink" viewBox="0 0 100 100">
<defs><linearGradient id="a"><stop offset="0" stop-color="red"/><stop offset="1"/></linearGradient>
<g id="b"><path d="M0 0L50 0C60 20 40 30 50 50A9 9 0 0 1 0 50Z" fill="url(#a)"/></g>
<mask id="c"><use href="#b" fill="#fff"/></mask><symbol id="d"><circle r="9"/></symbol></defs>
<g id="e" mask="url(#c)" transform="rotate(5)"><use xlink:href="#b" x="9"/><use href="#d"/></g>
<rect width="20" height="10" rx="3" stroke="blue" stroke-width="2" stroke-dasharray="3 1"/></svg>`;

const toBytes = (file: Blob) => async () => new Uint8Array(await file.arrayBuffer());
const text = (content: string) => () => new TextEncoder().encode(content);

/** Models that can be read without a page. */
export const MODELS: readonly DamageSource[] = [
  damageModel(
    "a.gltf",
    toBytes(animated.toGltf(`data:;base64,${Buffer.from(animated.bytes).toString("base64")}`)),
  ),
  damageModel("a.glb", toBytes(animated.toGlb())),
  damageModel("a.fbx", toBytes(fbx.toText())),
  damageModel("a.fbx", toBytes(fbx.toBinary())),
  damageModel("a.obj", text(OBJ)),
  damageModel("a.stl", toBytes(createStl())),
  damageModel("a.ply", text(PLY)),
  damageModel("a.splat", () => new Uint8Array(32 * 20).map((_, i) => i * 7)),
  ...listSamples(/\.(gltf|glb|fbx|obj|stl|ply|splat)$/i),
];

/** Images, drawings, videos and CAD files, which need a page. */
export const MEDIA: readonly DamageSource[] = [
  damageModel("a.svg", text(SVG)),
  ...["gradient.hdr", "rgba.exr", "sound.mp4", "moving.json", "moving.gif"]
    .concat(["avif", "jpg", "png", "svg", "webp"].map((extension) => `quadrants.${extension}`))
    .map((name) => damageModel(name, () => readRepoFile(`engine/textures/testing/files/${name}`))),
  ...listSamples(/\.(svg|hdr|exr|step|stp|iges|png|jpg)$/i),
];

/** The small files in the folder that `SAMPLE_FILES` names, if any. */
function listSamples(names: RegExp): DamageSource[] {
  const root = process.env.SAMPLE_FILES;
  if (!root) return [];
  // Folders at any depth below the root count, but files directly in the root are not taken. The
  // closing slash is what the path joins rely on.
  const folders = readdirSync(root, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isDirectory())
    .map(({ parentPath, name }) => `${parentPath}/${name}/`);
  return folders.flatMap((folder) =>
    listSmallFiles(folder)
      .filter((name) => names.test(name))
      .map((name) => damageModel(name, () => readFileSync(folder + name), folder)),
  );
}
