import type { Matrix4, Vector3Like } from "../../../core/math";
import type { DrawnSplats } from "../../../scene/renderTasks";
import type { SplatSortRequest, SplatSortResponse } from "./splatSortSession";
// Bundled as text and started from a blob, so that the engine needs no file for it.
import SplatSortWorker from "./splatSortWorker?worker&inline";

/** The page's side of a depth sort. Two order arrays take turns: the worker sorts into one while the page reads the other. */
export class GaussianSplatSorterManager {
  /** Whether an order has arrived. */
  ready = false;
  private readonly worker: Worker = new SplatSortWorker();
  private mainOrderBuffer: ArrayBuffer;

  /** The latest order, valid until the next one. */
  get order(): Uint32Array {
    return new Uint32Array(this.mainOrderBuffer);
  }

  /** The caller gives up the centres. The order that the callback gets is valid until the next one. */
  constructor(centers: Float32Array<ArrayBuffer>, onSorted: (order: Uint32Array) => void) {
    const byteLength = (centers.length / 3) * Uint32Array.BYTES_PER_ELEMENT;
    this.mainOrderBuffer = new ArrayBuffer(byteLength);
    this.worker.onerror = ({ message }) =>
      console.error("GaussianSplatSorterManager: Worker error -", message);
    this.worker.onmessage = ({ data }: MessageEvent<SplatSortResponse>) => {
      this.ready = true;
      this.post({ order: this.mainOrderBuffer });
      this.mainOrderBuffer = data.order;
      onSorted(new Uint32Array(data.order));
    };
    this.post({ order: new ArrayBuffer(byteLength), centers: centers.buffer });
  }

  /** As many as before. The caller gives them up. */
  updateCenters(centers: Float32Array<ArrayBuffer>): void {
    this.post({ centers: centers.buffer });
  }

  /** In the space of the centres. The direction is the camera's backward axis. */
  setCamera(position: Vector3Like, direction: Vector3Like): void {
    this.post({
      cameraPosition: { x: position.x, y: position.y, z: position.z },
      cameraDirection: { x: direction.x, y: direction.y, z: direction.z },
    });
  }

  dispose(): void {
    this.worker.onmessage = null;
    this.worker.terminate();
  }

  private post(request: SplatSortRequest): void {
    this.worker.postMessage(
      request,
      [request.order, request.centers].filter((buffer) => buffer !== undefined),
    );
  }
}

export interface PlacedSplats {
  readonly splatData: DrawnSplats;
  readonly worldMatrix: Matrix4;
}

/** The centres of several clouds, one after the other. */
export function computeWorldSplatCenters(clouds: readonly PlacedSplats[]): Float32Array<ArrayBuffer> {
  const centers = new Float32Array(3 * clouds.reduce((sum, { splatData }) => sum + splatData.numSplats, 0));
  let to = 0;
  for (const { splatData, worldMatrix } of clouds) {
    const { positions, numSplats } = splatData;
    const m = worldMatrix.elements;
    for (let from = 0; from < 3 * numSplats; from += 3) {
      const x = positions[from];
      const y = positions[from + 1];
      const z = positions[from + 2];
      centers[to++] = m[0] * x + m[4] * y + m[8] * z + m[12];
      centers[to++] = m[1] * x + m[5] * y + m[9] * z + m[13];
      centers[to++] = m[2] * x + m[6] * y + m[10] * z + m[14];
    }
  }
  return centers;
}
