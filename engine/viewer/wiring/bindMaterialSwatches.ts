/*
 * Sets up the material thumbnailer whenever the library asks for it, provided the background has
 * an HDR image.
 */
import { Vector3 } from "../../core/math";
import { createSphere } from "../../geometry/builders/sphere";
import { BufferObject } from "../../scene/meshes/bufferObject";
import type { App } from "../app";

/**
 * The camera is 120 from the centre of a sphere of radius 50, so 70 from its surface.
 */
const SWATCH_VIEW = {
  resolution: 80,
  cameraPosition: new Vector3(0, -120, 0),
  targetPosition: new Vector3(),
};

/** Swatches show materials on a sphere, lit by the scene's environment. */
export function bindMaterialSwatches({ library, materialThumbnailer, connections }: App): void {
  // Built at the first request that has an environment, then reused.
  let sphere: BufferObject | undefined;
  connections.connect(library.sigUpdateMaterialThumbnailer, () => {
    const { hdrImage } = library.rendererSettings.background.hdrOptions;
    if (!hdrImage) return;
    sphere ??= new BufferObject(
      createSphere({ radius: 50, widthSegments: 64, heightSegments: 32, createUVs: true }),
    );
    materialThumbnailer.init(SWATCH_VIEW, hdrImage, [sphere]);
  });
}
