import { Matrix4, Vector3 } from "../../../core/math";
import type { RenderInfo } from "../../frame/renderInfo";
import type { WebGLContext } from "../../gl/webglContext";
import { SplatDepthSort } from "./splatDepthSort";
import { computeWorldSplatCenters, GaussianSplatSorterManager, type PlacedSplats } from "./splatSorter";
import { SplatTextures } from "./splatTextures";

const toView = new Matrix4();
const position = new Vector3();
const direction = new Vector3();

function copyCenters(clouds: readonly PlacedSplats[]): Float32Array<ArrayBuffer> {
  if (clouds.length > 1) return computeWorldSplatCenters(clouds);
  const { positions, numSplats } = clouds[0].splatData;
  return positions.slice(0, 3 * numSplats);
}

/**
 * Clouds that are drawn together, with the worker that keeps their splats in order. A single cloud is sorted in its own
 * space, so that moving it costs nothing; several are sorted in the world's.
 */
export class SortedSplats {
  /** The render calls since the last `update`. */
  unusedCounter = 0;
  readonly textures: SplatTextures;
  private readonly sorter: GaussianSplatSorterManager;
  /** What `sortAtOnce` has sorted along; null while the textures hold the worker's order. */
  private sortedAlong: Vector3 | null = null;

  constructor(webGL: WebGLContext, clouds: readonly PlacedSplats[], requestRender: () => void) {
    this.textures = new SplatTextures(
      webGL,
      clouds.map((cloud) => cloud.splatData),
    );
    this.textures.setWorldMatrices(clouds);
    this.sorter = new GaussianSplatSorterManager(copyCenters(clouds), (order) => {
      this.showOrder(order, null);
      requestRender();
    });
  }

  /** False until there is an order. */
  get ready(): boolean {
    return this.sorter.ready || this.sortedAlong !== null;
  }

  /** Follows the clouds, which are the same as before, and the camera. A complete frame doesn't wait for the worker. */
  update(clouds: readonly PlacedSplats[], info: RenderInfo, complete: boolean): void {
    this.unusedCounter = 0;
    const hasMoved = this.textures.setWorldMatrices(clouds);
    toView.copy(info.viewMatrix);
    if (clouds.length === 1) toView.multiply(clouds[0].worldMatrix);
    else if (hasMoved) this.sorter.updateCenters(computeWorldSplatCenters(clouds));
    const { elements } = toView;
    direction.set(elements[2], elements[6], elements[10]).normalize();
    if (complete) {
      if (hasMoved || !this.sortedAlong?.equals(direction)) this.sortAtOnce(clouds);
      return;
    }
    if (this.sortedAlong) this.showOrder(this.sorter.order, null);
    this.sorter.setCamera(position.setFromMatrixPosition(toView.invert()), direction);
  }

  dispose(): void {
    this.sorter.dispose();
    this.textures.dispose();
  }

  private sortAtOnce(clouds: readonly PlacedSplats[]): void {
    const depthSort = new SplatDepthSort();
    depthSort.setCenters(copyCenters(clouds));
    const order = new Uint32Array(depthSort.splatCount);
    depthSort.sort(direction, order);
    this.showOrder(order, direction.clone());
  }

  private showOrder(order: Uint32Array, sortedAlong: Vector3 | null): void {
    this.textures.updateOrderTexture(order);
    this.sortedAlong = sortedAlong;
  }
}
