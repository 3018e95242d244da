import { clamp } from "../../core/math/scalars";
import type { RenderInfo } from "../frame/renderInfo";

const MAX_LOOP_COUNT = 256;
const MAX_CONSTANT = 1e6;
const PERSPECTIVE = { ORTHOGRAPHIC: false };
const ORTHOGRAPHIC = { ORTHOGRAPHIC: true };

/** For a program without options that is compiled only once its effect is used. */
export const NO_DEFINES = {};

/** For a program whose only option is the kind of projection. */
export function projectionDefines(info: RenderInfo): { readonly ORTHOGRAPHIC: boolean } {
  return info.orthographic ? ORTHOGRAPHIC : PERSPECTIVE;
}

/** Settings come from project files. This makes one a whole number that can safely bound a loop on the GPU. */
export function toLoopCount(value: number, min = 1): number {
  return clamp(Math.floor(Number(value)) || 0, min, MAX_LOOP_COUNT);
}

/** Makes a setting a number that can safely be written into shader source. */
export function toConstant(value: number): number {
  return clamp(Number(value) || 0, -MAX_CONSTANT, MAX_CONSTANT);
}
