import type { Vector3Like } from "../../../core/math";
import { SplatDepthSort } from "./splatDepthSort";

/** What the page sends to the sort worker. Buffers are transferred. */
export interface SplatSortRequest {
  /** The array of 32-bit indices to sort into. */
  readonly order?: ArrayBuffer;
  readonly centers?: ArrayBuffer;
  readonly cameraPosition?: Vector3Like;
  /** The camera's backward axis. */
  readonly cameraDirection?: Vector3Like;
}

export interface SplatSortResponse {
  readonly order: ArrayBuffer;
}

const CAMERA_THRESHOLD = 0.001;

function isNear(a: Vector3Like, b: Vector3Like): boolean {
  return Math.max(Math.abs(a.x - b.x), Math.abs(a.y - b.y), Math.abs(a.z - b.z)) < CAMERA_THRESHOLD;
}

/** The worker's side of a sorter: it sorts when it holds an order array, and the camera or the splats have moved. */
export class SplatSortSession {
  private readonly depthSort = new SplatDepthSort();
  private order: ArrayBuffer | null = null;
  private position: Vector3Like | null = null;
  private direction: Vector3Like | null = null;
  /** The camera of the last sort; null while the centres have had none. */
  private sorted: { readonly position: Vector3Like; readonly direction: Vector3Like } | null = null;

  receive(request: SplatSortRequest): SplatSortResponse | null {
    this.order = request.order ?? this.order;
    this.position = request.cameraPosition ?? this.position;
    this.direction = request.cameraDirection ?? this.direction;
    if (request.centers) {
      this.depthSort.setCenters(new Float32Array(request.centers));
      this.sorted = null;
    }

    const { order, position, direction, sorted } = this;
    if (!order || !position || !direction || this.depthSort.splatCount === 0) return null;
    if (sorted && isNear(position, sorted.position) && isNear(direction, sorted.direction)) return null;
    this.sorted = { position, direction };
    this.depthSort.sort(direction, new Uint32Array(order));
    this.order = null;
    return { order };
  }
}
