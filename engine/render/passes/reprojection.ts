/*
 * Builds the matrix that takes a position from the current view space to the previous frame's clip
 * space, and binds it with the old depth. The caller must have selected the program that owns
 * `uniforms`.
 */
import { Matrix4 } from "../../core/math";
import type { RenderInfo } from "../frame/renderInfo";
import type { RenderTarget2D } from "../gl/renderTargets";
import type { Uniforms } from "../gl/shaderProgram";

/** The uniforms of the `reprojection` chunk. */
export const REPROJECTION_UNIFORMS = ["sOldDepth", "uInvViewOldViewOldProjMatrix"] as const;

const matrix = new Matrix4();

export function setReprojection(
  uniforms: Uniforms<(typeof REPROJECTION_UNIFORMS)[number]>,
  info: RenderInfo,
  oldDepth: RenderTarget2D,
): void {
  // Each `premultiply` puts its matrix on the left, so the product is old projection * old view *
  // inverse view. Without an old camera it reduces to the current projection.
  matrix.copy(info.viewMatrix).invert();
  matrix
    .premultiply(info.oldViewMatrix ?? info.viewMatrix)
    .premultiply(info.oldProjMatrix ?? info.projMatrix);
  uniforms.uInvViewOldViewOldProjMatrix.setMatrix(matrix);
  uniforms.sOldDepth.bind(oldDepth);
}
