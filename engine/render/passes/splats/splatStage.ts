import type { DrawnSplats, GaussianSplatTask } from "../../../scene/renderTasks";
import type { RenderInfo } from "../../frame/renderInfo";
import { gammaToLinear } from "../../gl/uniformHelpers";
import type { WebGLContext } from "../../gl/webglContext";
import { AgingCache } from "../../resources/agingCache";
import { GeometryBuffer } from "../../resources/geometryBuffer";
import { LineSlot, VertexData } from "../../resources/vertexData";
import type { PointSpriteShader } from "../linesAndPoints/pointSpriteShader";
import { GaussianSplatShader } from "./gaussianSplatShader";
import { SortedSplats } from "./sortedSplats";
import type { PlacedSplats } from "./splatSorter";

type Cloud = GaussianSplatTask & PlacedSplats;

/** The views after which the GPU data and the worker of a cloud that is no longer drawn are freed. */
const UNUSED_LIMIT = 50;

function hasSplats(task: GaussianSplatTask): task is Cloud {
  return task.splatData !== null && task.splatData.numSplats > 0;
}

function createPointCloud({ numSplats, positions, colors }: DrawnSplats): VertexData {
  const data = new VertexData(numSplats, [
    [LineSlot.POSITION, 3],
    [LineSlot.COLOR, 3],
  ]);
  const linear = Float32Array.from({ length: 256 }, (_, byte) => gammaToLinear(byte / 255));
  data.copy(LineSlot.POSITION, positions);
  for (let i = 0; i < numSplats; i++) {
    const at = data.at(LineSlot.COLOR, i);
    for (let channel = 0; channel < 3; channel++) data.floats[at + channel] = linear[colors[4 * i + channel]];
  }
  return data;
}

/** Draws the splat clouds of a scene, and owns their GPU data and their sort workers. WebGL 2 only. */
export class SplatStage {
  private readonly shader: GaussianSplatShader;
  /** By object id. */
  private readonly pointClouds = new AgingCache<string, GeometryBuffer>(UNUSED_LIMIT);
  /** By the id of a single cloud, so that switching between variants is quick; all merged sets share the key null. */
  private readonly sets = new AgingCache<string | null, SortedSplats & { fingerprint: string }>(UNUSED_LIMIT);

  constructor(
    private readonly webGL: WebGLContext,
    private readonly pointSpriteShader: PointSpriteShader,
    private readonly requestRender: () => void,
  ) {
    this.shader = new GaussianSplatShader(webGL);
  }

  /** Once per view, with or without splats. The swatches of a panel don't count, or the view would lose its clouds. */
  updateCaches(): void {
    this.pointClouds.age();
    this.sets.age();
  }

  /** Into the bound scene image. Clouds appear with their first order, which requests a render; a complete frame has all. */
  render(info: RenderInfo, complete = false): void {
    const clouds: Cloud[] = [];
    for (const task of info.scene.gaussianSplats) {
      if (!hasSplats(task)) continue;
      if (task.editMode) this.renderSplatPointCloud(task, info);
      else clouds.push(task);
    }
    if (clouds.length === 0) return;
    const set = this.getSet(clouds);
    set.update(clouds, info, complete);
    if (set.ready) this.shader.render(info, set.textures);
  }

  dispose(): void {
    this.pointClouds.clear();
    this.sets.clear();
    this.shader.dispose();
  }

  /** Splats of different clouds have to blend in one order, so all clouds of a frame form one set. */
  private getSet(clouds: readonly Cloud[]): SortedSplats {
    const key = clouds.length === 1 ? clouds[0].objectId : null;
    const fingerprint = clouds.map(({ objectId, dataVersion }) => `${objectId}:${dataVersion}`).join(";");
    const cached = this.sets.get(key);
    if (cached?.fingerprint === fingerprint) return cached;
    // A splat takes about 100 bytes, and a cloud may have millions: none is held both alone and merged.
    if (key === null) this.sets.clear();
    else this.sets.delete(null);
    return this.sets.set(
      key,
      Object.assign(new SortedSplats(this.webGL, clouds, this.requestRender), { fingerprint }),
    );
  }

  private renderSplatPointCloud(
    { objectId, dataVersion, splatData, worldMatrix }: Cloud,
    info: RenderInfo,
  ): void {
    const buffer =
      this.pointClouds.get(objectId) ?? this.pointClouds.set(objectId, new GeometryBuffer(this.webGL));
    if (buffer.revision !== dataVersion) buffer.upload(createPointCloud(splatData), dataVersion);
    this.pointSpriteShader.renderSplatPointCloud(info, buffer, worldMatrix);
  }
}
