import type { Defines } from "../../shaders/shaderSource";
import { ShaderProgram, type ShaderSources, type Uniforms } from "./shaderProgram";
import type { WebGLContext } from "./webglContext";

/** The programs of one pair of sources, by the values of their defines. Callers keep the fields in one order. */
export class ShaderVariants<Name extends string = never, Variant extends Defines = Defines> {
  readonly variations = new Map<string, ShaderProgram<Name>>();
  // Consecutive draws mostly ask for the same variant, which then needs no key.
  private readonly lastValues: unknown[] = [];
  private lastProgram: ShaderProgram<Name> | null = null;

  constructor(
    private readonly webGL: WebGLContext,
    private readonly sources: ShaderSources<Name>,
  ) {}

  use(defines: Variant): Uniforms<Name> {
    return this.compile(defines).use();
  }

  /** Finds or builds a variant without waiting for the compiler. */
  compile(defines: Variant): ShaderProgram<Name> {
    const { lastValues } = this;
    let count = 0;
    for (const name in defines) {
      if (lastValues[count] !== defines[name]) {
        lastValues[count] = defines[name];
        this.lastProgram = null;
      }
      count++;
    }
    this.lastProgram ??= this.findOrBuild(defines);
    return this.lastProgram;
  }

  dispose(): void {
    for (const program of this.variations.values()) program.dispose();
    this.variations.clear();
    this.lastProgram = null;
  }

  private findOrBuild(defines: Variant): ShaderProgram<Name> {
    const key = generateKey(this.lastValues);
    let program = this.variations.get(key);
    if (program === undefined) {
      program = new ShaderProgram(this.webGL, { ...this.sources, defines });
      this.variations.set(key, program);
    }
    return program;
  }
}

function generateKey(values: readonly unknown[]): string {
  let key = "";
  for (const value of values) key += value === true ? "T;" : (value ?? false) === false ? "F;" : `${value};`;
  return key;
}
