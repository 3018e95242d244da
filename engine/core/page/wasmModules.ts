/**
 * Loads one of the engine's heavy modules when it is first asked for, and keeps it. A module is TypeScript behind a dynamic
 * import, so that the build splits it off and it runs in Node too. Its holder is declared next to it:
 *
 *   export const WebAssemblyModuleDecals = new WebAssemblyModuleHolder(() => import("./generateDecal"));
 */
export class WebAssemblyModuleHolder<Module> {
  private module: Module | null = null;
  private loading: Promise<Module> | null = null;

  constructor(private readonly load: () => Promise<Module>) {}

  /** Rejects when the module can't be loaded; the next call tries again. */
  get(): Promise<Module> {
    this.loading ??= this.load().then(
      (module) => (this.module = module),
      (error) => {
        this.loading = null;
        throw error;
      },
    );
    return this.loading;
  }

  /** The module, or null while it isn't there: for code that runs every frame and can't wait. */
  getSync(): Module | null {
    return this.module;
  }

  isReady(): boolean {
    return this.module !== null;
  }
}
