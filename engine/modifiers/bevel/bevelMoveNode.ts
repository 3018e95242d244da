import type { Vector3 } from "../../core/math";
import type { Edge } from "../../geometry/polygonMesh/edge";
import { Vertex } from "../../geometry/polygonMesh/vertex";

export interface MoveNodeOptions {
  readonly sourceEdge?: Edge | null;
  readonly incidentEdges?: readonly Edge[];
  readonly start: Vertex;
  readonly direction: Vector3;
  readonly minLength?: number;
  readonly maxLength?: number;
}

/** A point of the result, which slides away from a vertex of the input as the amount grows. */
export class BevelMoveNode {
  /** The edge along or beside which the node moves. */
  readonly sourceEdge: Edge | null;
  readonly start: Vertex;
  /** The move for an amount of 1; not of unit length. */
  readonly direction: Vector3;
  readonly minLength: number;
  maxLength: number;
  /** The edges of the input that the node takes over from its start. */
  readonly incidentEdges: Edge[] = [];
  /** The far ends of those to which it gets an edge. */
  readonly incidentEdgesVertices: Vertex[] = [];
  /** Set by the strip or corner that places the node, and again by each weld. */
  newVertex: Vertex | null = null;

  constructor(options: MoveNodeOptions) {
    this.sourceEdge = options.sourceEdge ?? null;
    this.start = options.start;
    this.direction = options.direction;
    this.minLength = options.minLength ?? 0;
    this.maxLength = options.maxLength ?? Infinity;
    this.addIncidentEdges(options.incidentEdges ?? []);
  }

  addIncidentEdges(edges: readonly Edge[]): void {
    for (const edge of edges) {
      this.incidentEdges.push(edge);
      this.incidentEdgesVertices.push(edge.getOtherVertex(this.start));
    }
  }

  /** The margin narrows the range at both ends; where these cross, the lower one holds. */
  clampAmount(amount: number, margin: number): number {
    return Math.max(this.minLength + margin, Math.min(this.maxLength - margin, amount));
  }

  getPosition(amount: number, margin: number): Vertex {
    return new Vertex().copy(this.start).addScaledVector(this.direction, this.clampAmount(amount, margin));
  }
}
