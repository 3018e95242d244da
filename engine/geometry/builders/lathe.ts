import { Vector3 } from "../../core/math";
import { MeshDraft } from "./meshDraft";

/** A point of the outline that a lathe turns, with the two components of its unit normal. */
export interface ProfilePoint {
  readonly radius: number;
  readonly z: number;
  readonly outward: number;
  readonly upward: number;
}

/** Returns the point of a circular arc whose normal has the given elevation. */
export function getArcPoint(centerRadius: number, centerZ: number, radius: number, elevation: number) {
  const [outward, upward] = [Math.cos(elevation), Math.sin(elevation)];
  return { radius: centerRadius + radius * outward, z: centerZ + radius * upward, outward, upward };
}

const position = new Vector3();
const normal = new Vector3();

/**
 * The draft of a surface of revolution about the z axis. It is made of rings, each known by the number of its first point.
 * A ring has one point more than it has segments: the last repeats the first on the other side of the UV seam.
 */
export class Lathe extends MeshDraft {
  private readonly cos: Float64Array;
  private readonly sin: Float64Array;

  /** With an `arc`, in radians, the rings stay open. */
  constructor(
    readonly segments: number,
    counts: { readonly rings: number; readonly centers?: number; readonly triangles: number },
    private readonly arc = 0,
  ) {
    super(counts.rings * (segments + 1) + (counts.centers ?? 0), counts.triangles);
    const angles = Float64Array.from({ length: segments + 1 }, (_, i) =>
      arc ? arc * (i / segments) : 2 * Math.PI * ((i % segments) / segments),
    );
    this.cos = angles.map(Math.cos);
    this.sin = angles.map(Math.sin);
  }

  /** Adds a ring along which u runs from 0 to 1. */
  addRing(point: ProfilePoint, v: number): number {
    const ring = this.nextPoint;
    for (let i = 0; i <= this.segments; i++) this.addTurned(point, i, i / this.segments, v);
    if (!this.arc) this.mergePoint(ring + this.segments, ring);
    return ring;
  }

  /** Adds a ring whose UVs lie on a circle around the middle of the texture. It has no seam. */
  addPolarRing(point: ProfilePoint, uvRadius: number): number {
    const ring = this.nextPoint;
    for (let i = 0; i <= this.segments; i++) {
      this.addTurned(point, i, 0.5 + uvRadius * this.cos[i], 0.5 + uvRadius * this.sin[i]);
    }
    this.mergePoint(ring + this.segments, ring);
    this.mergeUv(ring + this.segments, ring);
    return ring;
  }

  /** Adds a ring that is one vertex on the axis; each segment keeps the u of its middle there. */
  addPole(z: number, upward: number, v: number): number {
    const ring = this.nextPoint;
    position.set(0, 0, z);
    normal.set(0, 0, upward);
    for (let i = 0; i <= this.segments; i++) {
      this.mergePoint(this.addPoint(position, normal, (2 * i + 1) / (2 * this.segments), v), ring);
    }
    return ring;
  }

  /** Adds the single point in the middle of a flat cap. */
  addCenter(z: number, upward: number): number {
    return this.addPoint(position.set(0, 0, z), normal.set(0, 0, upward), 0.5, 0.5);
  }

  /** Joins two rings that lie at one place; their UVs stay apart. */
  mergeRing(ring: number, keptRing: number): void {
    for (let i = 0; i <= this.segments; i++) this.mergePoint(ring + i, keptRing + i);
  }

  /** Adds the quads between two rings. They face outward where the second ring is the upper one. */
  addBand(ring: number, next: number): void {
    for (let i = 0; i < this.segments; i++) this.addQuad(ring + i, ring + i + 1, next + i + 1, next + i);
  }

  /**
   * Adds the quads of two surfaces with equally many rings, cell by cell in turn. The first faces as in `addBand`, the
   * second the other way.
   */
  addOppositeBands(front: readonly number[], back: readonly number[]): void {
    for (let row = 1; row < front.length; row++) {
      for (let i = 0; i < this.segments; i++) {
        const [a, d] = [front[row - 1] + i, front[row] + i];
        const [e, h] = [back[row - 1] + i, back[row] + i];
        this.addQuad(a, a + 1, d + 1, d);
        this.addTrianglePair([e, h + 1, e + 1], [e, h, h + 1]);
      }
    }
  }

  private addTurned({ radius, z, outward, upward }: ProfilePoint, i: number, u: number, v: number): void {
    position.set(radius * this.cos[i], radius * this.sin[i], z);
    normal.set(outward * this.cos[i], outward * this.sin[i], upward);
    this.addPoint(position, normal, u, v);
  }
}
