/** A set of defines: true defines the bare name, a number or string its value, anything else nothing. */
export type Defines = object;
export type Chunks = Readonly<Record<string, string>>;

const FILES = import.meta.glob<string>("./**/*.glsl", { query: "?raw", import: "default", eager: true });

/** Every shader file below this folder, by its name without folder and extension. */
const LIBRARY: Chunks = Object.fromEntries(
  Object.entries(FILES).map(([path, source]) => [
    path.slice(path.lastIndexOf("/") + 1, -".glsl".length),
    source,
  ]),
);

const INCLUDE = /^[ \t]*#include <(\w+)>[ \t]*\r?$/gm;
/** A loop from 0 to a macro whose first line ends in `// unroll`, up to the brace with the same indentation. */
const MARKED_LOOP = /^( *)for \(int i = 0; i < (\w+); i\+\+\) \{ \/\/ unroll(\r?\n[\s\S]*?^\1\})/gm;
const MAX_UNROLLED = 4;

export interface ShaderSourceOptions {
  readonly stage: "vertex" | "fragment";
  /** Of WebGL. */
  readonly version: 1 | 2;
  readonly defines?: Defines | null;
  readonly chunks?: Chunks;
}

/** Shaders are written once for GLSL ES 1.00 and 3.00; the prelude maps that dialect to the one that is compiled. */
export function buildShaderSource(source: string, { stage, version, defines, chunks }: ShaderSourceOptions) {
  const prelude = `#include <${stage}PreludeGl${version}>`;
  const whole = resolveIncludes(`${prelude}\n${definesToString(defines ?? {})}\n${source}`, chunks);
  // GLSL ES 1.00 lets only the counter of a loop index a uniform array.
  return version === 1 ? whole : unrollLoops(whole);
}

/** Writes short marked loops out. Not every driver does, and reading uniforms by a counter is slow on those. */
function unrollLoops(source: string): string {
  return source.replace(MARKED_LOOP, (loop, _indentation, count: string, body: string) => {
    const steps = Array.from(
      { length: MAX_UNROLLED },
      (_, i) => `#if ${count} > ${i}\n{ int i = ${i};${body}\n#endif`,
    );
    return [`#if ${count} > ${MAX_UNROLLED}`, loop, "#else", ...steps, "#endif"].join("\n");
  });
}

/** Replaces each line `#include <name>` by that chunk. Chunks guard themselves against being pasted twice. */
function resolveIncludes(source: string, chunks: Chunks = {}): string {
  return source.replace(INCLUDE, (_, name: string) => {
    const chunk = chunks[name] ?? LIBRARY[name];
    if (chunk === undefined) throw new Error(`There is no shader chunk named ${name}`);
    return resolveIncludes(chunk, chunks);
  });
}

export function definesToString(defines: Defines): string {
  return Object.entries(defines)
    .filter(([, value]) => (value ?? false) !== false)
    .map(([name, value]) => (value === true ? `#define ${name}` : `#define ${name} ${value}`))
    .join("\n");
}
