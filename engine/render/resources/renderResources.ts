import { LogType, logRender } from "../gl/renderLog";
import type { RenderTarget2D } from "../gl/renderTargets";
import type { WebGLContext } from "../gl/webglContext";
import { CubemapCache } from "./environment/cubemapCache";
import { GeometryCache } from "./geometryCache";
import { createIntegratedBRDF, createLtcTexture, fetchLtcTable } from "./lookupTables";
import { TextureCache } from "./textureCache";

/** What a renderer keeps on the GPU of the scenes it draws, and the tables that shade them. */
export class RenderResources {
  readonly geometryCache: GeometryCache;
  readonly textureCache: TextureCache;
  readonly cubemapCache: CubemapCache;
  readonly integratedBRDF: RenderTarget2D;
  /** Null until it has loaded. */
  ltcTexture: WebGLTexture | null = null;
  /** Never rejects: without the table a scene still shows, and the log says why its lights are missing. */
  readonly ltcLoadPromise: Promise<void>;
  /** The device has too few samplers or uniforms for lights. */
  readonly no_lights_mode: boolean;
  private isDisposed = false;

  constructor(
    private readonly webGL: WebGLContext,
    requestRender: () => void,
  ) {
    this.no_lights_mode =
      webGL.gl_maxCombinedTextureImageUnits < 11 || webGL.gl_maxFragmentUniformVectors <= 64;
    this.ltcLoadPromise = this.loadLtcMat(requestRender);
    this.geometryCache = new GeometryCache(webGL);
    this.textureCache = new TextureCache(webGL);
    this.cubemapCache = new CubemapCache(webGL, requestRender);
    this.integratedBRDF = createIntegratedBRDF(webGL);
  }

  /**
   * Once per render call: frees what has gone unused for long. The swatches of a panel don't count for environments,
   * or the view would be dark until its own has been filtered again.
   */
  updateCaches(isThumbnail = false): void {
    this.geometryCache.updateUnusedCounters();
    this.textureCache.updateUnusedCounters();
    if (!isThumbnail) this.cubemapCache.updateUnusedCounters();
  }

  dispose(): void {
    this.isDisposed = true;
    this.textureCache.dispose();
    this.cubemapCache.dispose();
    this.geometryCache.dispose();
    this.integratedBRDF.dispose();
    this.webGL.gl.deleteTexture(this.ltcTexture);
    this.ltcTexture = null;
  }

  private async loadLtcMat(requestRender: () => void): Promise<void> {
    const table = await fetchLtcTable().catch((error: Error) => {
      logRender(`The area-light table is missing: ${error.message}`, LogType.WARNING);
    });
    if (!table || this.isDisposed) return;
    this.ltcTexture = createLtcTexture(this.webGL, table);
    requestRender();
  }
}
