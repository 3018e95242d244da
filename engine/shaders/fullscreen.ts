import fullscreen from "./fullscreenVertex.glsl?raw";

/** For `drawFullscreen`. Hands `vUV` to the fragment shader, from (0, 0) at the bottom left to (1, 1). */
export const FULLSCREEN_VERTEX_SHADER = `#define CLIP_DEPTH 0.0\n${fullscreen}`;

/** The same on the far plane, behind the scene. */
export const FULLSCREEN_VERTEX_SHADER_FAR = `#define CLIP_DEPTH 1.0\n${fullscreen}`;
