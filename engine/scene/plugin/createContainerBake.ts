import { type BakedShape, GeometryBake } from "../../core/model/geometryBake";
import type { Plugin } from "./plugin";
import type { BakeSettings } from "./pluginBakes";

/** The baked tree of an object that has no geometry itself: a node that places what its children bake. */
export function createContainerBake(
  plugin: Plugin,
  children: readonly Plugin[],
  settings: BakeSettings,
): GeometryBake<BakedShape>[] {
  const root = new GeometryBake<BakedShape>(
    plugin,
    plugin.getName(),
    null,
    plugin.getDatabaseId(),
    plugin.getLocalMatrix(),
    settings.ignoreHiddenTransformation ? null : plugin.getHiddenLocalMatrix(),
  );
  return [root.adopt(children.flatMap((child) => child.getBakedGeometries(settings)))];
}
