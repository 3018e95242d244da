import { FILE_LIMITS } from "../../core/limits/fileBudget";

/** How many pixels become one along each side of an image, so that it stays within the limit. */
export function getReduction(width: number, height: number): number {
  return Math.max(1, Math.ceil(Math.sqrt((width * height) / FILE_LIMITS["HDR pixels"])));
}
