/*
 * Looks up the GPU copies of triangles, lines, points, selections, second UV sets and morph
 * targets, each kind in an ageing cache of its own. The buffer getters compare the revision of the
 * last upload with that of the source and refill the same buffer object when they differ, so
 * render items that hold it stay valid. Binding a buffer sets its unused counter to zero, while
 * `updateUnusedCounters` ages the caches once per render call. The caches share one limit and one
 * list, through which ageing and disposal reach them.
 */
import type { Geometry } from "../../geometry/geometry";
import { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import type { Selection } from "../../scene/selection/selection";
import type { WebGLContext } from "../gl/webglContext";
import type { RenderUV1Data } from "../scene/renderItems";
import { AgingCache, type CacheEntry } from "./agingCache";
import { GeometryBuffer, GeometryUV1Buffer } from "./geometryBuffer";
import { MorphTargetTexture } from "./morphTargetTexture";
import {
  createFacesFromSelection,
  createLines,
  createLinesFromSelection,
  createPoints,
  createTriangles,
  createVerticesFromSelection,
  LineSlot,
} from "./vertexData";

const UNUSED_LIMIT = 20;

const SELECTION_BUILDERS = {
  faces: createFacesFromSelection,
  edges: createLinesFromSelection,
  vertices: createVerticesFromSelection,
};
export type SelectionPart = keyof typeof SELECTION_BUILDERS;

class TriangleBuffer extends GeometryBuffer {
  /** Whether any draw has needed tangents. */
  needsTangents = false;
}

/**
 * Depends on two revisions: the inherited one is that of the selection, and this class adds the
 * mesh's, which can change while the selection stays the same.
 */
class SelectionBuffer extends GeometryBuffer {
  /** Of the mesh whose elements are selected. */
  sourceRevision = 0;
}

/** The GPU copies of geometries and selections: built on first use, rebuilt for a new revision, freed when unused. */
export class GeometryCache {
  /**
   * Has to stay ahead of the fields below: their initializers call `createCache`, which pushes to
   * this list, and fields are set in order.
   */
  private readonly caches: Pick<AgingCache<unknown, CacheEntry>, "age" | "clear">[] = [];
  private readonly geometryUV1Cache = this.createCache<string, GeometryUV1Buffer>();
  private readonly triangles = this.createCache<Geometry, TriangleBuffer>();
  private readonly linesGeometryCache = this.createCache<Geometry, GeometryBuffer>();
  private readonly verticesGeometryCache = this.createCache<Geometry, GeometryBuffer>();
  private readonly morphTextureCache = this.createCache<Geometry, MorphTargetTexture>();
  private readonly selections = {
    faces: this.createCache<Selection, SelectionBuffer>(),
    edges: this.createCache<Selection, SelectionBuffer>(),
    vertices: this.createCache<Selection, SelectionBuffer>(),
  };

  constructor(private readonly webGL: WebGLContext) {}

  /** Tangents take longer to build than all the rest, so a buffer has them only once they have been asked for. */
  getGeometryBuffer(geometry: Geometry, tangents = false): GeometryBuffer {
    const buffer =
      this.triangles.get(geometry) ?? this.triangles.set(geometry, new TriangleBuffer(this.webGL));
    // A new buffer has revision -1, so this fills it too. The flag is only ever raised: after one
    // request with tangents, a rebuild without the argument still includes them, and the next draw
    // that needs them causes no second upload.
    if (buffer.revision !== geometry.revision || (tangents && !buffer.needsTangents)) {
      buffer.needsTangents ||= tangents;
      buffer.upload(createTriangles(geometry, buffer.needsTangents), geometry.revision);
    }
    return buffer;
  }

  /** A buffer for dashes serves plain lines too. Topology colours count only when the buffer is built. */
  getLinesGeometryBuffer(geometry: Geometry, dashed = false, showTopology = false): GeometryBuffer {
    // Whether distances are present is read from the pointers of the last upload, so a plain
    // buffer is rebuilt on the first dashed request even at the same revision.
    const buffer = this.findOrAdd(this.linesGeometryCache, geometry);
    if (
      buffer.revision !== geometry.revision ||
      (dashed && !buffer.vertexAttribPointers[LineSlot.DISTANCE])
    ) {
      buffer.upload(createLines(geometry, dashed, showTopology), geometry.revision);
    }
    return buffer;
  }

  getVerticesGeometryBuffer(geometry: Geometry): GeometryBuffer {
    const buffer = this.findOrAdd(this.verticesGeometryCache, geometry);
    if (buffer.revision !== geometry.revision) buffer.upload(createPoints(geometry), geometry.revision);
    return buffer;
  }

  getSelectionGeometryBuffer(
    selection: Selection,
    part: SelectionPart,
    sourceRevision: number,
  ): GeometryBuffer {
    const cache = this.selections[part];
    const buffer = cache.get(selection) ?? cache.set(selection, new SelectionBuffer(this.webGL));
    if (buffer.revision !== selection.getRevision() || buffer.sourceRevision !== sourceRevision) {
      buffer.upload(SELECTION_BUILDERS[part](selection), selection.getRevision());
      buffer.sourceRevision = sourceRevision;
    }
    return buffer;
  }

  getGeometryUV1Buffer(data: RenderUV1Data | null): GeometryUV1Buffer | null {
    if (data === null) return null;
    // Data objects with the same database id share one buffer, which takes its UVs again when the
    // revision differs.
    const id = data.getDatabaseId();
    const buffer =
      this.geometryUV1Cache.get(id) ?? this.geometryUV1Cache.set(id, new GeometryUV1Buffer(this.webGL));
    if (buffer.revision !== data.getRevision()) buffer.setUVs(data.getUVs(), data.getRevision());
    return buffer;
  }

  /** Null on WebGL 1. Only another number of targets rebuilds the texture. */
  getMorphTargetTexture(geometry: Geometry): MorphTargetTexture | null {
    if (!(geometry instanceof QeltBufferGeometry && geometry.hasMorphTargets() && this.webGL.gl2))
      return null;
    const cached = this.morphTextureCache.get(geometry);
    // With nothing cached the left side is undefined, so this test covers a first request and a
    // changed count alike.
    if (cached?.morphTargetCount !== geometry.morphTargets.length) {
      return this.morphTextureCache.set(geometry, new MorphTargetTexture(this.webGL, geometry));
    }
    // This texture isn't bound through `bindGeometry`, so its use is recorded here.
    cached.unusedCounter = 0;
    return cached;
  }

  updateUnusedCounters(): void {
    for (const cache of this.caches) cache.age();
  }

  dispose(): void {
    for (const cache of this.caches) cache.clear();
  }

  private findOrAdd(cache: AgingCache<Geometry, GeometryBuffer>, geometry: Geometry): GeometryBuffer {
    return cache.get(geometry) ?? cache.set(geometry, new GeometryBuffer(this.webGL));
  }

  private createCache<Key, Entry extends CacheEntry>(): AgingCache<Key, Entry> {
    const cache = new AgingCache<Key, Entry>(UNUSED_LIMIT);
    this.caches.push(cache);
    return cache;
  }
}
