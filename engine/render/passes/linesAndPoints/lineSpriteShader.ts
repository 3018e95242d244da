/*
 * Draws each line as a closed cylinder whose two end points are given in view space and whose
 * width is given in clip space. One cylinder mesh is built in the constructor and reused for every
 * line, with only the uniforms changing between draws. Program, projection and common state are
 * set once per call, the depth test once per line.
 */
import { type Matrix4, Vector3 } from "../../../core/math";
import type { RenderInfo } from "../../frame/renderInfo";
import type { DrawState } from "../../gl/drawState";
import { ShaderVariants } from "../../gl/shaderVariants";
import type { WebGLContext } from "../../gl/webglContext";
import { GeometryBuffer } from "../../resources/geometryBuffer";
import { TriangleSlot, VertexData } from "../../resources/vertexData";
import { NO_DEFINES } from "../defines";
import { drawGeometry } from "../drawGeometry";
import { DRAW_TARGETS, type DrawTarget, setColor } from "../drawTarget";
import fragment from "../surfaces/solidColor.frag.glsl?raw";
import vertex from "./lineSprite.vert.glsl?raw";

const LINE_SPRITE_SEGMENTS = 40;
const LINE_SPRITE_RADIUS = 0.5;
const LINE_SPRITE_LENGTH = 1;
const DRAW_STATE: DrawState = { cull: "back", polygonOffset: -1 };

/**
 * Holds the result of toViewSpace, and is overwritten by each call.
 */
const point = new Vector3();

/** A closed cylinder along x. */
function createLineCylinder(): VertexData {
  const h = LINE_SPRITE_LENGTH / 2;
  const getRim = (segment: number) => {
    const angle = (2 * Math.PI * segment) / LINE_SPRITE_SEGMENTS;
    return [Math.sin(angle) * LINE_SPRITE_RADIUS, Math.cos(angle) * LINE_SPRITE_RADIUS];
  };
  // Four triangles per segment make 12 vertices, or 480 for 40 segments. With three floats each, a
  // segment fills 36 floats, so segment 2 starts at float 72.
  const data = new VertexData(12 * LINE_SPRITE_SEGMENTS, [[TriangleSlot.POSITION, 3]]);
  for (let segment = 0; segment < LINE_SPRITE_SEGMENTS; segment++) {
    const [from, to] = [getRim(segment), getRim(segment + 1)];
    // A cap triangle at +h, two for the side and a cap triangle at -h. All wind counterclockwise
    // seen from outside, which the back-face culling depends on.
    const triangles = [
      [h, 0, 0, h, ...to, h, ...from],
      [h, ...from, -h, ...to, -h, ...from],
      [h, ...to, -h, ...to, h, ...from],
      [-h, 0, 0, -h, ...from, -h, ...to],
    ];
    data.floats.set(triangles.flat(), 36 * segment);
  }
  return data;
}

/**
 * Without a parent, the position is taken to be in world space already. The returned vector is the
 * shared one, so it has to be used before the next call, as render does by setting uStart before
 * it computes uEnd.
 */
function toViewSpace(position: Vector3, parent: Matrix4 | null, view: Matrix4): Vector3 {
  point.copy(position);
  if (parent) point.applyMatrix4(parent);
  return point.applyMatrix4(view);
}

/** Draws lines with round ends, whose width is given in pixels. */
export class LineSpriteShader {
  private readonly shader;
  private readonly buffer: GeometryBuffer;

  constructor(private readonly webGL: WebGLContext) {
    this.shader = new ShaderVariants(webGL, {
      vertex,
      fragment,
      uniforms: ["uProjMatrix", "uStart", "uEnd", "uWidth", "uColor"],
    });
    this.buffer = new GeometryBuffer(webGL);
    this.buffer.upload(createLineCylinder(), 0);
  }

  render({ scene, viewMatrix, projMatrix, pixelSize }: RenderInfo, target: DrawTarget): void {
    if (scene.spriteLines.length === 0) return;
    const { state } = this.webGL;
    const uniforms = this.shader.use(NO_DEFINES);
    uniforms.uProjMatrix.setMatrix(projMatrix);
    // Applied once, before the loop. Inside it only the depth test changes, from line to line.
    state.apply(DRAW_STATE);
    for (const { v0, v1, parentMatrix, width, color, depthTest } of scene.spriteLines) {
      state.setDepthTest(depthTest ? "lequal" : null);
      uniforms.uStart.setVector(toViewSpace(v0, parentMatrix, viewMatrix));
      uniforms.uEnd.setVector(toViewSpace(v1, parentMatrix, viewMatrix));
      // The factor of 2 is there because clip space is 2 units wide. With a pixel size of 0.001, a
      // width of 5 gives 0.01, which is 5 of 1000 pixels.
      uniforms.uWidth.set(2 * width * pixelSize.x, 2 * width * pixelSize.y);
      setColor(uniforms.uColor, color, DRAW_TARGETS[target].opaqueAlpha, target);
      drawGeometry(this.webGL, this.buffer, "TRIANGLES");
    }
  }

  dispose(): void {
    this.shader.dispose();
    this.buffer.dispose();
  }
}
