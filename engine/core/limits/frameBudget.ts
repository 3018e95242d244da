/**
 * The most that is drawn in a frame. Objects can share their meshes, so a small file can describe any number of
 * triangles. Scenes that don't share them run out of memory long before.
 */
export const FRAME_LIMITS = {
  meshes: 100_000,
  faces: 30_000_000,
  /** Points of splat clouds, at 100 bytes each. */
  splats: 20_000_000,
  /** A light takes four of the 1024 vectors that a shader has for everything, and its shadow four more. */
  lights: 180,
  /** Lights beyond it shine without. Each has up to six of the 256 images that a texture holds on any device. */
  shadows: 40,
  /** Of all shadow maps, with 2 bytes each. They get smaller when there are many. */
  shadowTexels: 2 ** 29,
  /** Of the textures of all materials, on the GPU. Each material may ask for a large image in its own colours. */
  textureBytes: 2 ** 33,
};

/** Counts what a frame draws. What no longer fits into it is left out. */
export class FrameBudget {
  private meshes = 0;
  private faces = 0;
  private splats = 0;
  private lights = 0;
  private shadows = 0;
  private hasWarned = false;

  reset(): void {
    this.meshes = this.faces = this.splats = this.lights = this.shadows = 0;
  }

  /** Whether one more mesh may be drawn. */
  takeMesh(faces: number): boolean {
    this.meshes++;
    this.faces += faces;
    return (this.meshes <= FRAME_LIMITS.meshes && this.faces <= FRAME_LIMITS.faces) || this.refuse();
  }

  /** Whether one more splat cloud may be drawn. */
  takeSplats(count: number): boolean {
    this.splats += count;
    return this.splats <= FRAME_LIMITS.splats || this.refuse();
  }

  /** Whether one more light may shine. */
  takeLight(): boolean {
    return ++this.lights <= FRAME_LIMITS.lights || this.refuse();
  }

  /** Whether one more light may cast shadows. */
  takeShadow(): boolean {
    return ++this.shadows <= FRAME_LIMITS.shadows || this.refuse();
  }

  private refuse(): false {
    if (!this.hasWarned) console.warn("The scene shows more than can be drawn: the rest is left out.");
    this.hasWarned = true;
    return false;
  }
}
