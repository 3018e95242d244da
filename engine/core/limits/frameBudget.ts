/**
 * The most that is drawn in a frame. Objects can share their meshes, so a small file can describe any number of
 * triangles. Scenes that don't share them run out of memory long before.
 */
export const FRAME_LIMITS = {
  meshes: 100_000,
  faces: 30_000_000,
  /** Points of splat clouds, at 100 bytes each. */
  splats: 20_000_000,
};

/** Counts what a frame draws. What no longer fits into it is left out. */
export class FrameBudget {
  private meshes = 0;
  private faces = 0;
  private splats = 0;
  private hasWarned = false;

  reset(): void {
    this.meshes = this.faces = this.splats = 0;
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

  private refuse(): false {
    if (!this.hasWarned) console.warn("The scene shows more than can be drawn: the rest is left out.");
    this.hasWarned = true;
    return false;
  }
}
