import { Matrix4, Vector3 } from "../../../core/math";
import type { RenderInfo } from "../../frame/renderInfo";
import type { WebGLContext } from "../../gl/webglContext";
import { computeWorldSplatCenters, GaussianSplatSorterManager, type PlacedSplats } from "./splatSorter";
import { SplatTextures } from "./splatTextures";

const toView = new Matrix4();
const position = new Vector3();
const direction = new Vector3();

/**
 * Clouds that are drawn together, with the worker that keeps their splats in order. A single cloud is sorted in its own
 * space, so that moving it costs nothing; several are sorted in the world's.
 */
export class SortedSplats {
  /** The render calls since the last `update`. */
  unusedCounter = 0;
  readonly textures: SplatTextures;
  private readonly sorter: GaussianSplatSorterManager;

  constructor(webGL: WebGLContext, clouds: readonly PlacedSplats[], requestRender: () => void) {
    const { positions, numSplats } = clouds[0].splatData;
    const centers =
      clouds.length === 1 ? positions.slice(0, 3 * numSplats) : computeWorldSplatCenters(clouds);
    this.textures = new SplatTextures(
      webGL,
      clouds.map((cloud) => cloud.splatData),
    );
    this.textures.setWorldMatrices(clouds);
    this.sorter = new GaussianSplatSorterManager(centers, (order) => {
      this.textures.updateOrderTexture(order);
      requestRender();
    });
  }

  /** False until the first order has arrived. */
  get ready(): boolean {
    return this.sorter.ready;
  }

  /** Follows the clouds, which are the same as before, and the camera. */
  update(clouds: readonly PlacedSplats[], info: RenderInfo): void {
    this.unusedCounter = 0;
    const hasMoved = this.textures.setWorldMatrices(clouds);
    toView.copy(info.viewMatrix);
    if (clouds.length === 1) toView.multiply(clouds[0].worldMatrix);
    else if (hasMoved) this.sorter.updateCenters(computeWorldSplatCenters(clouds));
    const { elements } = toView;
    direction.set(elements[2], elements[6], elements[10]).normalize();
    this.sorter.setCamera(position.setFromMatrixPosition(toView.invert()), direction);
  }

  dispose(): void {
    this.sorter.dispose();
    this.textures.dispose();
  }
}
