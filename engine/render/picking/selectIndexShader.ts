import { Vector3 } from "../../core/math";
import { getColorFromIndex } from "../../core/math/pickingColor";
import type { RenderInfoSelector } from "../frame/renderInfo";
import type { Uniforms } from "../gl/shaderProgram";
import { ShaderVariants } from "../gl/shaderVariants";
import { packClippingPlanes } from "../gl/uniformHelpers";
import type { WebGLContext } from "../gl/webglContext";
import { drawGeometry, setMatrixProduct } from "../passes/drawGeometry";
import { bindMorphTargets, MESH_UNIFORMS, MeshDefines, placeMesh } from "../passes/meshUniforms";
import type { GeometryCache } from "../resources/geometryCache";
import fragment from "./selectIndex.frag.glsl?raw";
import selectIndex from "./selectIndex.glsl?raw";
import LINES_VERTEX_SHADER from "./selectIndexLines.vert.glsl?raw";
import TRIANGLES_VERTEX_SHADER from "./selectIndexTriangles.vert.glsl?raw";
import type { SelectIdentity, SelectRenderScene } from "./selectRenderScene";

/** What is written for an item: its object index, its sub-index, or the indices of its faces and edges. */
export type IndexKind = "object" | "subobject" | "element";

const UNIFORMS = [
  ...MESH_UNIFORMS,
  "uClippingPlanes",
  "uWorldViewProjMatrix",
  "uObjectIndex_priority",
  "uUseObjectIndex",
] as const;

const UNCUT = { CLIPPING_PLANE_COUNT: 0 };
const color = new Vector3();

function setIdentity(
  uniforms: Uniforms<(typeof UNIFORMS)[number]>,
  identity: SelectIdentity,
  kind: IndexKind,
): void {
  getColorFromIndex(kind === "object" ? identity.objectIndex : identity.selectSubIndex, color);
  uniforms.uObjectIndex_priority.set(color.x, color.y, color.z, (identity.selectPriority + 0.01) / 255);
  uniforms.uUseObjectIndex.set(kind !== "element" || identity.isHandle);
}

/** Draws a picking scene with indices for colours and priorities for alpha. */
export class SelectIndexShader {
  private readonly shader;
  private readonly shaderLines;
  private readonly defines = new MeshDefines();

  constructor(
    private readonly webGL: WebGLContext,
    private readonly geometries: GeometryCache,
  ) {
    const sources = { fragment, uniforms: UNIFORMS, chunks: { selectIndex } };
    this.shader = new ShaderVariants(webGL, { ...sources, vertex: TRIANGLES_VERTEX_SHADER });
    this.shaderLines = new ShaderVariants(webGL, { ...sources, vertex: LINES_VERTEX_SHADER });
  }

  /** Faces are pushed back, so that the edges on them win. Gizmos, which come last, cover everything. */
  render({ scene, viewProjMatrix }: RenderInfoSelector<SelectRenderScene>, kind: IndexKind): void {
    const { webGL, geometries } = this;
    const { state } = webGL;
    if (scene.selectIndexTriangles.length === 0) return;
    state.apply({ depthTest: "lequal", polygonOffset: 1 });
    for (const item of scene.selectIndexTriangles) {
      const morph = geometries.getMorphTargetTexture(item.geometry);
      const uniforms = this.shader.use(this.defines.select(item, morph));
      setIdentity(uniforms, item.identity, kind);
      if (uniforms.uClippingPlanes.active)
        uniforms.uClippingPlanes.setArray(packClippingPlanes(item.clippingPlanes));
      bindMorphTargets(uniforms, morph);
      placeMesh(uniforms, item, viewProjMatrix, morph);
      state.setWinding(item.worldMatrixDeterminant);
      // The inside stands for the cap of a cut.
      state.setCull(item.doubleSided || item.clippingPlanes.length > 0 ? null : "back");
      state.setDepthTest(item.isGizmo ? null : "lequal");
      drawGeometry(webGL, geometries.getGeometryBuffer(item.geometry), "TRIANGLES");
    }
  }

  renderLines({ scene, viewProjMatrix }: RenderInfoSelector<SelectRenderScene>, kind: IndexKind): void {
    if (scene.selectIndexLines.length === 0) return;
    const uniforms = this.shaderLines.use(UNCUT);
    this.webGL.state.apply({ depthTest: "lequal" });
    for (const { identity, worldMatrix, geometry, displayEdgeTopologyInfo } of scene.selectIndexLines) {
      setIdentity(uniforms, identity, kind);
      setMatrixProduct(uniforms.uWorldViewProjMatrix, viewProjMatrix, worldMatrix);
      drawGeometry(
        this.webGL,
        this.geometries.getLinesGeometryBuffer(geometry, false, displayEdgeTopologyInfo),
        "LINES",
      );
    }
  }

  dispose(): void {
    this.shader.dispose();
    this.shaderLines.dispose();
  }
}
