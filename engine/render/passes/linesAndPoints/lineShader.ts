/*
 * Draws mesh edges and bounding boxes as GL lines through one shared routine. Edges come with
 * their own geometry, while a box reuses a single unit cube that is uploaded once and stretched by
 * a matrix. The callers pick the opaque or the transparent lists of the scene and a draw target,
 * and the material then decides on dashes, blending and depth writes.
 */
import { Matrix4, Vector3 } from "../../../core/math";
import type { MaterialLine } from "../../../materials/materialLine";
import type { RenderInfo } from "../../frame/renderInfo";
import { ShaderVariants } from "../../gl/shaderVariants";
import type { WebGLContext } from "../../gl/webglContext";
import { GeometryBuffer } from "../../resources/geometryBuffer";
import { LineSlot, VertexData } from "../../resources/vertexData";
import type { RenderBBoxItem, RenderLinesItem } from "../../scene/renderItems";
import { drawGeometry, setMatrixProduct } from "../drawGeometry";
import { DRAW_TARGETS, type DrawTarget, type Opacity, setColor } from "../drawTarget";
import fragment from "./line.frag.glsl?raw";
import vertex from "./line.vert.glsl?raw";

const UNIFORMS = [
  "uWorldViewMatrix",
  "uProjectionMatrix",
  "uOffset",
  "uBaseLineColor",
  "uHasColors",
] as const;
const SOLID = { DASHED: false };
const DASHED = { DASHED: true };

/**
 * Reused for each box to avoid allocations, so its content is valid only until the next one is
 * drawn.
 */
const boxMatrix = new Matrix4();
const scratch = new Vector3();

/** The edges of the cube from -1 to 1, four along each axis. */
function createUnitBox(): VertexData {
  // Twelve edges with two vertices each.
  const data = new VertexData(24, [
    [LineSlot.POSITION, 3],
    [LineSlot.DISTANCE, 3],
  ]);
  for (let edge = 0; edge < 12; edge++) {
    const axis = edge >> 2;
    // Edges 0 to 3 run along x, 4 to 7 along y and 8 to 11 along z. The two low bits choose the
    // corner on the other axes, and the -1 is inserted at the edge's own axis. Edge 6 has axis 1
    // and bits (-1, 1), so it runs from (-1, -1, 1) to (-1, 1, 1).
    const start = new Vector3().fromArray([edge & 1 ? 1 : -1, edge & 2 ? 1 : -1].toSpliced(axis, 0, -1));
    const vector = new Vector3().setComponent(axis, 2);
    data.write(LineSlot.POSITION, 2 * edge, start);
    data.write(LineSlot.POSITION, 2 * edge + 1, start.add(vector));
    // Only the end of an edge gets a distance, the full vector along its axis, such as (0, 2, 0).
    data.write(LineSlot.DISTANCE, 2 * edge + 1, vector);
  }
  return data;
}

/** Draws the edges and the bounding boxes of meshes, solid or dashed. */
export class LineShader {
  private readonly shader;
  private readonly bboxBuffer: GeometryBuffer;

  constructor(private readonly webGL: WebGLContext) {
    this.shader = new ShaderVariants(webGL, { vertex, fragment, uniforms: UNIFORMS });
    this.bboxBuffer = new GeometryBuffer(webGL);
    this.bboxBuffer.upload(createUnitBox(), 0);
  }

  renderLines(info: RenderInfo, opacity: Opacity, target: DrawTarget): void {
    const { scene } = info;
    const solid = opacity === "opaque" ? scene.opaqueLines : scene.transparentLines;
    const dashed = opacity === "opaque" ? scene.opaqueDashedLines : scene.transparentDashedLines;
    // Solid before dashed keeps items of the same shader variant together.
    for (const item of solid) this.drawEdges(info, item, target);
    for (const item of dashed) this.drawEdges(info, item, target);
  }

  renderBBox(info: RenderInfo, opacity: Opacity, target: DrawTarget): void {
    const { scene } = info;
    const solid = opacity === "opaque" ? scene.opaqueBBoxes : scene.transparentBBoxes;
    const dashed = opacity === "opaque" ? scene.opaqueDashedBBoxes : scene.transparentDashedBBoxes;
    for (const item of solid) this.drawBox(info, item, target);
    for (const item of dashed) this.drawBox(info, item, target);
  }

  dispose(): void {
    this.shader.dispose();
    this.bboxBuffer.dispose();
  }

  private drawEdges(info: RenderInfo, item: RenderLinesItem, target: DrawTarget): void {
    this.draw(info, item.geometryBuffer, item.worldMatrix, item.material, target);
  }

  private drawBox(
    info: RenderInfo,
    { bbox, worldMatrix, material }: RenderBBoxItem,
    target: DrawTarget,
  ): void {
    // The cube spans 2 units, hence the half: a box 10 wide is scaled by 5. The numbers are taken
    // out of the scratch vector here because getCenter overwrites it on the next line.
    const { x, y, z } = bbox.getSize(scratch).multiplyScalar(0.5);
    // Scale comes first, then the centre, and the world matrix last from the left, so the box is
    // fitted in the mesh's own space before it follows the mesh.
    boxMatrix.makeScale(x, y, z).setPosition(bbox.getCenter(scratch)).premultiply(worldMatrix);
    this.draw(info, this.bboxBuffer, boxMatrix, material, target);
  }

  private draw(
    info: RenderInfo,
    buffer: GeometryBuffer,
    matrix: Matrix4,
    material: MaterialLine,
    target: DrawTarget,
  ): void {
    const { opaqueAlpha, blend } = DRAW_TARGETS[target];
    // Only an opacity of exactly 1 writes depth and skips blending. At 0.5 the line blends as the
    // target prescribes and does not hide what is drawn later.
    const isOpaque = material.opacity === 1;
    this.webGL.state.apply({ depthTest: "lequal", depthWrite: isOpaque, blend: isOpaque ? null : blend });
    const uniforms = this.shader.use(material.dashed ? DASHED : SOLID);
    uniforms.uProjectionMatrix.setMatrix(info.projMatrix);
    setMatrixProduct(uniforms.uWorldViewMatrix, info.viewMatrix, matrix);
    uniforms.uOffset.set(material.offset);
    setColor(uniforms.uBaseLineColor, material.colorValue, isOpaque ? opaqueAlpha : material.opacity, target);
    // False for bounding boxes, as the unit cube is built without a colour slot.
    uniforms.uHasColors.set(buffer.vertexAttribPointers[LineSlot.COLOR] !== undefined);
    drawGeometry(this.webGL, buffer, "LINES");
  }
}
