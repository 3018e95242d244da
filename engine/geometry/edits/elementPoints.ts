import type { Edge } from "../polygonMesh/edge";
import type { Face } from "../polygonMesh/face";
import type { Vertex } from "../polygonMesh/vertex";

/**
 * A new vertex for each of some edges or faces. It is an array indexed by id: neighbours in a mesh mostly have ids close
 * together, while a `Map` of a large mesh misses the processor's cache at every look-up.
 */
export class ElementPoints<Element extends Edge | Face> {
  readonly elements: readonly Element[];
  /** In the order of the elements. */
  readonly points: readonly Vertex[];
  private readonly pointsById: (Vertex | undefined)[] = [];
  private readonly firstId: number;

  constructor(elements: Iterable<Element>, createPoint: (element: Element) => Vertex) {
    this.elements = [...elements];
    this.firstId = this.elements.reduce((first, { id }) => Math.min(first, id), Number.POSITIVE_INFINITY);
    this.points = this.elements.map((element) => {
      const point = createPoint(element);
      this.pointsById[element.id - this.firstId] = point;
      return point;
    });
  }

  get({ id }: Element): Vertex | undefined {
    return id < this.firstId ? undefined : this.pointsById[id - this.firstId];
  }

  has(element: Element): boolean {
    return this.get(element) !== undefined;
  }

  forEach(callback: (element: Element, point: Vertex) => void): void {
    for (let i = 0; i < this.elements.length; i++) callback(this.elements[i], this.points[i]);
  }
}
