import { yieldWhenBusy } from "../core/async/yieldToPage";
import { FileBudget } from "../core/limits/fileBudget";
import { Matrix4 } from "../core/math";
import type { Geometry } from "../geometry/geometry";
import { CollectChildrenThatNeedUpdate } from "../scene/groups/collectChildrenThatNeedUpdate";
import type { MeshTask } from "../scene/meshTask";
import { NullRenderScene } from "../scene/nullRenderScene";
import type { Plugin } from "../scene/plugin/plugin";

/** Counts all meshes, and the triangles of each once, however often it is shown. */
class MeshMeter extends NullRenderScene {
  private readonly budget = new FileBudget("The scene");
  private readonly seen = new Set<Geometry>();

  override addMeshTask({ geometry }: Readonly<MeshTask>): void {
    this.budget.spend("meshes");
    if (this.seen.has(geometry)) return;
    this.seen.add(geometry);
    this.budget.spend("triangles", geometry.getStats().faceCount);
  }
}

/**
 * Builds what objects generate from their settings, as shapes and modifiers do when they are first drawn. The page gets
 * its turns in between. Rejects when a scene of many such objects would take minutes and gigabytes.
 */
export async function buildMeshes(objects: readonly Plugin[], signal: AbortSignal): Promise<void> {
  const meter = new MeshMeter({ renderModeActive: true });
  // Children come first, so that each modifier finds those below it built.
  for (const object of objects.toReversed()) {
    if (object.children.length > 0 && !(object instanceof CollectChildrenThatNeedUpdate)) continue;
    object.collectRenderTasks(meter, new Matrix4(), null);
    await yieldWhenBusy();
    signal.throwIfAborted();
  }
}
