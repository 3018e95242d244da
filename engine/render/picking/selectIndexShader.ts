import { type Matrix4, Vector3 } from "../../core/math";
import { getColorFromIndex } from "../../core/math/pickingColor";
import type { RenderInfoSelector } from "../frame/renderInfo";
import type { DrawState } from "../gl/drawState";
import type { Uniforms } from "../gl/shaderProgram";
import { ShaderVariants } from "../gl/shaderVariants";
import { packClippingPlanes } from "../gl/uniformHelpers";
import type { WebGLContext } from "../gl/webglContext";
import { ClearDepthPass } from "../passes/depth/clearDepthPass";
import { drawGeometry, setMatrixProduct } from "../passes/drawGeometry";
import { bindMorphTargets, MESH_UNIFORMS, MeshDefines, placeMesh } from "../passes/meshUniforms";
import type { GeometryCache } from "../resources/geometryCache";
import type { RenderTrianglesItemPBR } from "../scene/renderItems";
import fragment from "./selectIndex.frag.glsl?raw";
import selectIndex from "./selectIndex.glsl?raw";
import LINES_VERTEX_SHADER from "./selectIndexLines.vert.glsl?raw";
import TRIANGLES_VERTEX_SHADER from "./selectIndexTriangles.vert.glsl?raw";
import type {
  RenderTrianglesItemSelector,
  SelectClippingPlane,
  SelectIdentity,
  SelectRenderScene,
} from "./selectRenderScene";

/** What is written for an item: its object index, its sub-index, or the indices of its faces and edges. */
export type IndexKind = "object" | "subobject" | "element";
type Info = RenderInfoSelector<SelectRenderScene>;

const UNIFORMS = [
  ...MESH_UNIFORMS,
  "uClippingPlanes",
  "uWorldMatrix",
  "uWorldViewProjMatrix",
  "uObjectIndex_priority",
  "uUseObjectIndex",
] as const;

const color = new Vector3();

/** A cap is part of an object, but none of its elements. */
function setIdentity(
  uniforms: Uniforms<(typeof UNIFORMS)[number]>,
  { objectIndex, selectSubIndex, selectPriority, isHandle }: SelectIdentity,
  kind: IndexKind | "none",
): void {
  getColorFromIndex(kind === "object" ? objectIndex : kind === "none" ? -1 : selectSubIndex, color);
  uniforms.uObjectIndex_priority.set(color.x, color.y, color.z, (selectPriority + 0.01) / 255);
  uniforms.uUseObjectIndex.set(kind !== "element" || isHandle);
}

/** Draws a picking scene with indices for colours and priorities for alpha. */
export class SelectIndexShader {
  private readonly shader;
  private readonly shaderLines;
  private readonly clearDepthPass: ClearDepthPass;
  private readonly defines = new MeshDefines();
  private readonly linesDefines = { CLIPPING_PLANE_COUNT: 0 };

  constructor(
    private readonly webGL: WebGLContext,
    private readonly geometries: GeometryCache,
  ) {
    const sources = { fragment, uniforms: UNIFORMS, chunks: { selectIndex } };
    this.shader = new ShaderVariants(webGL, { ...sources, vertex: TRIANGLES_VERTEX_SHADER });
    this.shaderLines = new ShaderVariants(webGL, { ...sources, vertex: LINES_VERTEX_SHADER });
    this.clearDepthPass = new ClearDepthPass(webGL);
  }

  /** Faces are pushed back, so that the edges on them win. Gizmos cover everything. */
  render(info: Info, kind: IndexKind): void {
    // The frame has caps only on WebGL 2. Where two lie in one plane, it shows the last.
    if (this.webGL.gl2)
      for (const plane of info.scene.clippingPlanes.toReversed())
        if (plane.showsCap(info)) this.renderCap(plane, info, kind === "element" ? "none" : kind);
    this.renderTriangles(info, kind, false);
    this.renderTriangles(info, kind, true);
  }

  renderLines({ scene, viewProjMatrix }: Info, kind: IndexKind): void {
    const { webGL, geometries, linesDefines } = this;
    webGL.state.apply({ depthTest: "lequal" });
    for (const item of scene.selectIndexLines) {
      linesDefines.CLIPPING_PLANE_COUNT = item.clippingPlanes.length;
      const uniforms = this.shaderLines.use(linesDefines);
      setIdentity(uniforms, item.identity, kind);
      setMatrixProduct(uniforms.uWorldViewProjMatrix, viewProjMatrix, item.worldMatrix);
      if (uniforms.uClippingPlanes.active) {
        uniforms.uWorldMatrix.setMatrix(item.worldMatrix);
        uniforms.uClippingPlanes.setArray(packClippingPlanes(item.clippingPlanes));
      }
      const buffer = geometries.getLinesGeometryBuffer(item.geometry, false, item.displayEdgeTopologyInfo);
      drawGeometry(webGL, buffer, "LINES");
    }
  }

  dispose(): void {
    this.shader.dispose();
    this.shaderLines.dispose();
    this.clearDepthPass.dispose();
  }

  private renderTriangles({ scene, viewProjMatrix }: Info, kind: IndexKind, gizmos: boolean): void {
    const { state } = this.webGL;
    state.apply({ depthTest: gizmos ? null : "lequal", polygonOffset: 1 });
    for (const item of scene.selectIndexTriangles) {
      if (item.isGizmo !== gizmos) continue;
      state.setCull(item.doubleSided ? null : "back");
      this.draw(item, viewProjMatrix, item.identity, kind);
    }
  }

  /**
   * Draws the cap where the frame has it: where one looks into the solids that the plane has cut open (see
   * `DepthPass.renderClippingPlaneMask`), and no other cap is nearer. What shows there is given to the solid whose back
   * lies behind it, and then gets the depth of the cap. Comes before all else, so that nothing hides those backs.
   */
  private renderCap(plane: SelectClippingPlane, { viewProjMatrix }: Info, kind: IndexKind | "none"): void {
    const { objects, itemPBR: cap } = plane;
    if (!plane.opensAny) return;
    const { state } = this.webGL;
    const cutOpen = new Set(objects.filter((item) => plane.cutsOpen(item)));
    const drawAll = (items: Iterable<RenderTrianglesItemSelector>) => {
      for (const item of items) this.draw(item, viewProjMatrix, item.identity, kind);
    };
    const drawCap = (more: DrawState) => {
      state.setColorWrite(false);
      state.apply({ cull: cap.doubleSided ? null : "back", polygonOffset: 1, ...more });
      this.draw(cap, viewProjMatrix, objects[0].identity, kind);
      state.setColorWrite(true);
    };
    state.setColorWrite(false);
    state.apply({ stencil: "count" });
    state.clearStencil();
    drawAll(objects);
    drawCap({ stencil: "mark", depthTest: "less", depthWrite: false });

    this.clearDepthPass.render("marked");
    state.apply({ stencil: "marked", cull: "front", depthTest: "less", depthWrite: false });
    drawAll(objects.filter((item) => !cutOpen.has(item))); // the back of a solid may be an object of its own
    state.setDepthWrite(true);
    drawAll(cutOpen);
    drawCap({ stencil: "marked", depthTest: "always" });
  }

  private draw(
    item: RenderTrianglesItemSelector | RenderTrianglesItemPBR,
    viewProjMatrix: Matrix4,
    identity: SelectIdentity,
    kind: IndexKind | "none",
  ): void {
    const { webGL, geometries } = this;
    const morph = geometries.getMorphTargetTexture(item.geometry);
    const uniforms = this.shader.use(this.defines.select(item, morph));
    setIdentity(uniforms, identity, kind);
    if (uniforms.uClippingPlanes.active)
      uniforms.uClippingPlanes.setArray(packClippingPlanes(item.clippingPlanes));
    bindMorphTargets(uniforms, morph);
    placeMesh(uniforms, item, viewProjMatrix, morph);
    webGL.state.setWinding(item.worldMatrixDeterminant);
    drawGeometry(webGL, geometries.getGeometryBuffer(item.geometry), "TRIANGLES");
  }
}
