/*
 * Compiles and links the shader programs in many combinations of defines, and fails on any
 * compiler message or on too many samplers. The glob loads the sources, `CASES` names the options
 * of each program, and `link` builds one variant and reports on it. The tests are generated from
 * the table, once for WebGL 2 and once for WebGL 1. A new fragment program needs an entry in the
 * table, or the test that compares the two lists fails.
 */
import { describe, expect, it } from "vitest";
import type { Defines } from "../../shaders/shaderSource";
import { ShaderProgram } from "../gl/shaderProgram";
import { isSamplerType } from "../gl/uniform";
import type { WebGLContext } from "../gl/webglContext";
import { createTestContext } from "../testing/testContext";
import { createColorPassDefines } from "./shading/colorPassDefines";

/**
 * Loaded eagerly as text, because the tables and the test names below are built while the module
 * loads.
 */
const FILES = import.meta.glob<string>(["./*/*.glsl", "../picking/*.glsl"], {
  query: "?raw",
  import: "default",
  eager: true,
});
/**
 * Strips folders and the extension, so "./shading/pbr.frag.glsl" becomes "pbr.frag". File names
 * must be unique across the folders, since a later file would silently replace an earlier one of
 * the same name.
 */
const SOURCES = Object.fromEntries(
  Object.entries(FILES).map(([path, text]) => [path.replace(/.*\/|\.glsl$/g, ""), text]),
);

interface Case {
  /**
   * The name without ".vert", which `link` adds. When it is left out, `ShaderProgram` gets no
   * vertex source.
   */
  readonly vertex?: string;
  /**
   * Without this the program is linked in WebGL 2 only.
   */
  readonly webgl1?: boolean;
  /** Set in every variant. */
  readonly base?: Defines;
  /** Each is compiled alone, and all of them together. */
  readonly options?: readonly Defines[];
}

/**
 * Gives one option for each name, not one option with them all: flags("A", "B") is [{ A: true }, {
 * B: true }], so each flag is also compiled alone.
 */
const flags = (...names: string[]) => names.map((name) => ({ [name]: true }));
const PROJECTION = flags("ORTHOGRAPHIC");
/**
 * The counts need a number even when a mesh uses none of the features.
 */
const MESH_BASE = { JOINTS: 0, CLIPPING_PLANE_COUNT: 0, MORPH_TARGETS: 0, MORPH_STRIDE: 2 };
const MESH = [
  { JOINTS: 3 },
  { CLIPPING_PLANE_COUNT: 2 },
  { MORPH_TARGETS: 2 },
  ...flags("HEIGHT_MAP", "ALPHA_CUTOFF"),
];
/**
 * The curves exclude each other. When the options are merged the last one wins, so the combined
 * variant has TONEMAP 4 and the others are compiled only alone.
 */
const CURVES = [1, 2, 3, 4].map((TONEMAP) => ({ TONEMAP }));
const ALPHA = [...flags("BLOOM", "ALPHA"), { ALPHA: true, PREMULTIPLIED_ALPHA: true }];
const SEPARATE = flags(
  "SEPARATE_COLOR_OPACITY",
  "SEPARATE_NORMAL_REFLECTIVITY",
  "SEPARATE_ROUGHNESS_METALNESS",
);

/** Options that do nothing without another one. */
const NEEDS: Record<string, Defines> = {
  LIGHTMAP_PREVIEW: { LIGHTMAP: true },
  LIGHTMAP_RGBE: { LIGHTMAP: true },
  LIGHTMAP_UV_TRANSFORMATION: { LIGHTMAP: true },
  TRANSPARENT_BACKGROUND: { REFRACTION: true },
  ABSORPTION_FROM_BACKFACE: { REFRACTION: true },
  SEPARATE_EMISSION_THICKNESS: { EMISSION_THICKNESS: true },
  MORPH_TARGETS_HAS_NORMALS: { MORPH_TARGETS: 1 },
  LTC_TABLE: { SPHERE_LIGHT_COUNT: 1 },
  SOFT_SHADOWS: { SHADOWS_SPOT_LIGHT_COUNT: 1 },
};
/**
 * Derived from the defaults of the colour pass, so a new define is covered without a change here.
 * Flags become true and counts go up by one: a count of 0 gives 1, and MORPH_TARGETS_HAS_NORMALS
 * gives { MORPH_TARGETS: 1, MORPH_TARGETS_HAS_NORMALS: true }.
 */
const PBR_OPTIONS = Object.entries(createColorPassDefines()).map(([name, value]) => ({
  ...NEEDS[name],
  [name]: typeof value === "boolean" ? true : value + 1,
}));

const CASES: Record<string, Case> = {
  pbr: {
    vertex: "pbr",
    webgl1: true,
    base: { ...createColorPassDefines(), TEXTURED: true },
    options: [{ TEXTURED: false }, ...PBR_OPTIONS],
  },
  depth: {
    vertex: "depth",
    webgl1: true,
    base: MESH_BASE,
    options: [...MESH, ...flags("REF_DEPTH", "NORMAL"), { REF_DEPTH: true, EXIT: true }],
  },
  shadowMap: { vertex: "depth", base: MESH_BASE, options: MESH },
  ssrTrace: {
    vertex: "pbr",
    base: { ...MESH_BASE, SEPARATE_SAMPLERS: true, TEXTURED: true },
    options: [
      { TEXTURED: false },
      { TEXTURED: true },
      ...MESH,
      ...SEPARATE,
      ...flags("CLEARCOAT", "PROJECTED_GROUND", "AO_UV_TRANSFORMATION"),
    ],
  },
  ssrVariance: {},
  ssrSpatial: { options: PROJECTION },
  ssrTemporal: { options: PROJECTION },
  sssExtract: { webgl1: true },
  sssBlur: { webgl1: true, base: { MAX_MATERIALS: 32, SAMPLE_COUNT: 20 }, options: PROJECTION },
  sssCombine: { webgl1: true, base: { MAX_MATERIALS: 5 } },
  softShadows: {
    base: {
      BLOCKER_SEARCH_RADIUS: 200,
      BLOCKER_SAMPLE_COUNT: 17,
      BLOCKER_RING_COUNT: 11,
      BLOCKER_POW: 5,
      LIGHT_TYPE: 0,
    },
    options: [
      ...PROJECTION,
      { BLOCKER_POW: 1e-7, BLOCKER_SAMPLE_COUNT: 0 },
      ...[1, 2, 3].map((LIGHT_TYPE) => ({ LIGHT_TYPE })),
    ],
  },
  bilateralBlur: { options: PROJECTION },
  hbao: { base: { RAY_COUNT: 1, TAPS_PER_RAY: 11 }, options: PROJECTION },
  aoAverage: {},
  aoCombine: { options: PROJECTION },
  clearDepth: {},
  renormalization: {},
  blur: { webgl1: true, base: { PAIR_COUNT: 3 } },
  bloomExtract: { webgl1: true },
  bloomCombine: { webgl1: true },
  dofCoc: { webgl1: true },
  dofDilate: { webgl1: true },
  dofBlur: { webgl1: true, base: { SAMPLE_COUNT: 8 }, options: flags("TRANSPARENT") },
  dofCombine: { webgl1: true, options: flags("TRANSPARENT") },
  solidColor: { vertex: "lineSprite", webgl1: true },
  backgroundImage: { webgl1: true },
  backgroundCube: { webgl1: true, options: flags("PROJECTED_GROUND") },
  passthrough: {
    webgl1: true,
    base: { COLOR: true },
    options: [
      { DEPTH: true, COLOR: false },
      { DEPTH: true, COLOR: true },
    ],
  },
  bakedShadowCatcher: {
    vertex: "bakedShadowCatcher",
    webgl1: true,
    options: flags("LIGHTMAP_PREVIEW", "LIGHTMAP_RGBE", "HEIGHT_MAP"),
  },
  matcap: {
    vertex: "matcap",
    webgl1: true,
    base: MESH_BASE,
    options: [...MESH, { MORPH_TARGETS: 1, MORPH_TARGETS_HAS_NORMALS: true }],
  },
  flatColor: { vertex: "flatColor", webgl1: true },
  singleColor: { vertex: "singleColor", webgl1: true, base: MESH_BASE, options: MESH },
  line: { vertex: "line", webgl1: true, options: flags("DASHED") },
  outline: { webgl1: true, base: { SIZE: 2 }, options: [{ SIZE: 0 }, { SIZE: 256 }] },
  infiniteGrid: { vertex: "infiniteGrid", webgl1: true },
  pointSprite: { vertex: "pointSprite", webgl1: true, options: flags("ROUND", "COLORS", "SIZES") },
  aspectRatioBars: { webgl1: true },
  gaussianSplat: { vertex: "gaussianSplat" },
  selectIndex: { vertex: "selectIndexTriangles", webgl1: true, base: MESH_BASE, options: MESH },
  postProcessPrepass: { webgl1: true, base: { TONEMAP: 0 }, options: [...ALPHA, ...CURVES] },
  postProcess: {
    webgl1: true,
    base: { TONEMAP: 0 },
    options: [...ALPHA, ...CURVES, ...flags("COLORS", "NOISE", "VIGNETTE", "FXAA", "PREPASS")],
  },
};

/**
 * Matches the start of a define's name, except that NORMAL has to match whole. One matching key
 * drops the entire option in WebGL 1, so `passthrough` keeps neither of its options there and is
 * linked with its base alone. The base isn't filtered, so it may hold such names only with values
 * that WebGL 1 can compile.
 */
const WEBGL2_ONLY =
  /^(SHADOWS_|MORPH_|SSR|SSAO|SOFT_SHADOWS|ENV_SHADOW|HEIGHT_MAP|SEPARATE_SAMPLERS|REF_DEPTH|DEPTH|NORMAL$)/;

/** Links a variant and returns what the compiler had to say, warnings included. */
function link(webGL: WebGLContext, name: string, defines: Defines) {
  // The program is queried through the plain context, and has to be read before `dispose` deletes
  // it.
  const { gl } = webGL;
  const vertex = CASES[name].vertex && SOURCES[`${CASES[name].vertex}.vert`];
  const shader = new ShaderProgram(webGL, {
    vertex,
    fragment: SOURCES[`${name}.frag`],
    defines,
    chunks: SOURCES,
  });
  // Reads the log of each stage as well as that of the link, because a warning about one shader
  // needn't appear in the program's log. The stages must still be attached after linking.
  const logs = gl.getAttachedShaders(shader.program)!.map((stage) => gl.getShaderInfoLog(stage));
  const messages = [...logs, gl.getProgramInfoLog(shader.program)].join("");
  const count = gl.getProgramParameter(shader.program, gl.ACTIVE_UNIFORMS);
  // Only active uniforms are listed, so a sampler that the variant declares but doesn't use isn't
  // counted. The height map and the morph targets are left out of the count.
  const samplers = Array.from({ length: count }, (_, i) => gl.getActiveUniform(shader.program, i)!).filter(
    ({ type, name }) => isSamplerType(type) && name !== "sHeightMap" && name !== "sMorphTargets",
  );
  shader.dispose();
  return { messages, samplerCount: samplers.length };
}

// Works in both directions: a program without a case fails, and so does a case whose program is
// gone. Both lists are sorted, so their order doesn't matter.
it("has a case for every fragment program", () => {
  const programs = Object.keys(SOURCES).filter((name) => name.endsWith(".frag"));
  expect(
    Object.keys(CASES)
      .map((name) => `${name}.frag`)
      .sort(),
  ).toEqual(programs.sort());
});

// One context serves all the programs of a version, so `link` disposes each program once it has
// its results.
describe.each([2, 1])("WebGL %i", (version) => {
  const { webGL } = createTestContext({ webgl1: version === 1 });
  const names = Object.keys(CASES).filter((name) => version === 2 || CASES[name].webgl1);

  it.each(names)("links %s with each option, without a message", (name) => {
    const { base, options: all = [] } = CASES[name];
    const options = all.filter(
      (option) => version === 2 || !Object.keys(option).some((key) => WEBGL2_ONLY.test(key)),
    );
    // Later options override earlier ones, so `ssrTrace` ends up with TEXTURED true although its
    // first option turns it off. SEPARATE_SAMPLERS comes last and also overrides the true in the
    // base.
    const together = Object.assign({}, ...options, { SEPARATE_SAMPLERS: false });
    // The empty option links the base alone. The last variant turns four options off again, so
    // that code which needs one of them to be off is also compiled along with the rest.
    for (const option of [
      {},
      ...options,
      together,
      { ...together, SOFT_SHADOWS: false, TRANSPARENT: false, REFRACTION: false, SHADOW_CATCHER: false },
    ]) {
      const { messages, samplerCount } = link(webGL, name, { ...base, ...option });
      // The option is passed as the message, so a failure shows which defines caused it.
      expect(messages, JSON.stringify(option)).toBe("");
      // WebGL 2 guarantees a fragment shader 16 texture units, and a variant that needs more would
      // fail to link on some devices.
      expect(samplerCount).toBeLessThanOrEqual(16);
    }
  });
});
