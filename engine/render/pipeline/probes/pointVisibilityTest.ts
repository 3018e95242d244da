import type { RenderInfo } from "../../frame/renderInfo";
import type { DrawState } from "../../gl/drawState";
import { ShaderVariants } from "../../gl/shaderVariants";
import type { WebGLContext } from "../../gl/webglContext";
import { decalLift } from "../../passes/decalLift";
import { NO_DEFINES } from "../../passes/defines";
import type { RenderVisibilityTest } from "../../scene/renderItems";
import vertex from "./visibility.vert.glsl?raw";

/** The points leave no trace in the depth buffer, so they hide neither each other nor what is drawn later. */
const PROBE: DrawState = { depthTest: "less", depthWrite: false };

interface VisibilityTestQuery {
  readonly query: WebGLQuery;
  readonly callback: (isVisible: boolean) => void;
}

/** Finds out whether points are hidden, by drawing each as one pixel inside an occlusion query. */
export class PointVisibilityTest {
  private readonly gl: WebGL2RenderingContext;
  private readonly shader;
  private readonly buffer: WebGLBuffer;
  private readonly vao: WebGLVertexArrayObject;
  /** What the buffer holds. It only grows. */
  private vertices = new Float32Array();
  private readonly queryPool: WebGLQuery[] = [];
  private pending: VisibilityTestQuery[] = [];

  constructor(private readonly webGL: WebGLContext) {
    this.gl = webGL.gl2!;
    this.shader = new ShaderVariants(webGL, {
      vertex,
      fragment: "void main() {}",
      uniforms: ["uViewProjMatrix", "uOffset", "uDecalLift"],
    });
    this.buffer = this.gl.createBuffer();
    this.vao = this.gl.createVertexArray();
    webGL.state.bindVertexArray(this.vao);
    webGL.state.setAttribute(0, this.buffer, { size: 3, stride: 12, offset: 0 });
  }

  /**
   * Tests against the bound depth. Points move one unit towards the camera, and as far as decals, so that their own
   * surface doesn't hide them.
   */
  render(info: RenderInfo): void {
    const { gl } = this;
    const tests = info.scene.visibilityTests;
    const view = info.viewMatrix.elements;
    this.updateBuffer(tests);
    const { uViewProjMatrix, uOffset, uDecalLift } = this.shader.use(NO_DEFINES);
    uViewProjMatrix.setMatrix(info.viewProjMatrix);
    decalLift.liftToLayer(uDecalLift, info.scene.topDecalLayer, info.viewProjMatrix);
    uOffset.set(view[2], view[6], view[10]);
    this.webGL.state.apply(PROBE);
    this.webGL.state.bindVertexArray(this.vao);
    for (const [index, { callback }] of tests.entries()) {
      const query = this.queryPool.pop() ?? gl.createQuery();
      gl.beginQuery(gl.ANY_SAMPLES_PASSED, query);
      gl.drawArrays(gl.POINTS, index, 1);
      gl.endQuery(gl.ANY_SAMPLES_PASSED);
      this.pending.push({ query, callback });
    }
  }

  /** Delivers the results that have arrived, in the order of their tests. */
  evaluateTests(): void {
    const { gl, pending } = this;
    if (pending.length === 0) return;
    const isDone = pending.map(({ query }) => gl.getQueryParameter(query, gl.QUERY_RESULT_AVAILABLE));
    this.pending = pending.filter((_, i) => !isDone[i]);
    for (const { query, callback } of pending.filter((_, i) => isDone[i])) {
      this.queryPool.push(query);
      callback(Boolean(gl.getQueryParameter(query, gl.QUERY_RESULT)));
    }
  }

  /** Pending tests never get a result. */
  dispose(): void {
    const { gl } = this;
    this.shader.dispose();
    gl.deleteVertexArray(this.vao);
    gl.deleteBuffer(this.buffer);
    for (const { query } of this.pending.splice(0)) gl.deleteQuery(query);
    for (const query of this.queryPool.splice(0)) gl.deleteQuery(query);
  }

  private updateBuffer(tests: readonly RenderVisibilityTest[]): void {
    const { gl } = this;
    const points = Float32Array.from(tests.flatMap(({ position }) => position.toArray()));
    if (points.every((value, i) => value === this.vertices[i])) return;
    this.webGL.state.bindArrayBuffer(this.buffer);
    if (points.length > this.vertices.length) {
      this.vertices = points;
      gl.bufferData(gl.ARRAY_BUFFER, points, gl.STREAM_DRAW);
    } else {
      this.vertices.set(points);
      gl.bufferSubData(gl.ARRAY_BUFFER, 0, points);
    }
  }
}
