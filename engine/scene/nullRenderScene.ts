import type { Light } from "./lights/light";
import type { MeshTask } from "./meshTask";
import type { RenderCollector, RenderSceneOptions } from "./sceneServices";

/** A render scene that ignores everything: the base of collections that measure instead of drawing. */
export class NullRenderScene implements RenderCollector {
  constructor(readonly options: RenderSceneOptions | null) {}

  addMeshTask(_task: Readonly<MeshTask>): void {}
  addLight(_light: Light, _disableShadows: boolean): void {}
  addSelectionTask(): void {}
  addSpritePoint(): void {}
  addSpriteLine(): void {}
  addVisibilityTest(): void {}
  addClippingPlane(): void {}
  addGaussianSplatTask(): void {}

  addBakedShadowCatcher(): boolean {
    return false;
  }
}
