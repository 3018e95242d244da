/** The most that a scene may hold of what many of its parts have: each alone can stay within `FILE_LIMITS`. */
export const SCENE_LIMITS = {
  /** Of all textures, at 4 bytes here and as many on the GPU. So many have 256 images of 2048 x 2048, or 16 of 8192 x 8192. */
  pixels: 2 ** 30,
  /** Of all 3D texts. No frame draws more. */
  letters: 100_000,
  /** Of the meshes that are copied to project UVs onto. Objects can share theirs, so a small file can ask for any number. */
  "copied faces": 10_000_000,
} as const;

/**
 * Divides one resource among the parts of a scene, first come, first served. A part joins by `hold`. One that has left may
 * still finish its work, and then takes nothing from the others.
 */
export class SceneBudget {
  private amounts = new WeakMap<object, number>();
  private total = 0;

  constructor(private readonly resource: keyof typeof SCENE_LIMITS) {}

  /**
   * Gives the holder what is left, up to an amount, in place of what it had. Returns how much that is. What it had stays
   * its own, also when more than the limit is held.
   */
  claim(holder: object, amount: number): number {
    const former = this.amounts.get(holder);
    this.release(holder);
    const granted = Math.min(amount, Math.max(SCENE_LIMITS[this.resource] - this.total, former ?? 0));
    if (former !== undefined) this.hold(holder, granted);
    return granted;
  }

  /** Counts what exists already, however much it is. */
  hold(holder: object, amount: number): void {
    this.release(holder);
    this.amounts.set(holder, amount);
    this.total += amount;
  }

  release(holder: object): void {
    this.total -= this.amounts.get(holder) ?? 0;
    this.amounts.delete(holder);
  }

  clear(): void {
    this.amounts = new WeakMap();
    this.total = 0;
  }
}
