const MAX_PENDING = 11;

export const TransparentLayerQueryResult = { Used: 0, Empty: 1, Unknown: 2 } as const;
export type TransparentLayerQueryResult =
  (typeof TransparentLayerQueryResult)[keyof typeof TransparentLayerQueryResult];

/** The pending occlusion queries of one transparent layer, oldest first. */
export class TransparentLayerQueryQueue {
  private readonly queries: WebGLQuery[] = [];

  /** Finished queries go to the pool. */
  constructor(
    private readonly gl: WebGL2RenderingContext,
    private readonly pool: WebGLQuery[],
  ) {}

  /** Draws, and queries whether any sample passed unless too many queries are pending. */
  measure(draw: () => void): void {
    const { gl } = this;
    if (this.queries.length >= MAX_PENDING) {
      draw();
      return;
    }
    const query = this.pool.pop() ?? gl.createQuery();
    this.queries.push(query);
    gl.beginQuery(gl.ANY_SAMPLES_PASSED, query);
    draw();
    gl.endQuery(gl.ANY_SAMPLES_PASSED);
  }

  /** The newest result, which makes older queries obsolete. */
  evaluate(): TransparentLayerQueryResult {
    const { gl, queries } = this;
    if (gl.isContextLost()) queries.length = 0;
    const newest = queries.findLastIndex((query) => gl.getQueryParameter(query, gl.QUERY_RESULT_AVAILABLE));
    if (newest < 0) return TransparentLayerQueryResult.Unknown;
    const isUsed = gl.getQueryParameter(queries[newest], gl.QUERY_RESULT);
    this.pool.push(...queries.splice(0, newest + 1));
    return isUsed ? TransparentLayerQueryResult.Used : TransparentLayerQueryResult.Empty;
  }

  dispose(): void {
    for (const query of this.queries.splice(0)) this.gl.deleteQuery(query);
  }
}
