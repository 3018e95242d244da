import { FallbackRenderer } from "../fallback/fallbackRenderer";
import type { RendererBase } from "../rendererBase";
import { createTestGL } from "./testContext";
import { createTestRenderer } from "./testRenderer";

/** For `describe.each`: a ready renderer for each version of WebGL. */
export async function createBothRenderers(): Promise<{ version: 1 | 2; renderer: RendererBase }[]> {
  const full = createTestRenderer();
  const fallback = new FallbackRenderer(createTestGL({ webgl1: true }), () => {});
  await Promise.all([full.ltcLoadPromise, fallback.ltcLoadPromise]);
  return [
    { version: 2, renderer: full },
    { version: 1, renderer: fallback },
  ];
}
