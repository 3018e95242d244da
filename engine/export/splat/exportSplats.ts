/*
 * Writes a file for each splat object in the given trees, and passes over objects without splat
 * data. The writer for the format gets the object's matrix, so the file holds the cloud where it
 * stands.
 */
import { NamedBlob } from "../../core/files/files";
import { flattenTrees } from "../../library/treeNodes";
import { GaussianSplatObject } from "../../objects/splats/gaussianSplatObject";
import type { Plugin } from "../../scene/plugin/plugin";
import { exportToPly } from "./exportToPly";
import { exportToSplat } from "./exportToSplat";

const WRITERS = { PLY: exportToPly, SPLAT: exportToSplat } as const;

export function exportSplats(
  roots: readonly Plugin[],
  format: keyof typeof WRITERS,
  baseName: string,
): NamedBlob[] {
  const clouds = flattenTrees(roots).flatMap((object) => {
    const splats = object instanceof GaussianSplatObject && object.getSplatData();
    return splats ? { object, splats } : [];
  });
  return clouds.map(({ object, splats }) => {
    // A lone cloud takes the name of the export, several take their own.
    const name = clouds.length === 1 ? baseName : object.getName();
    return new NamedBlob(WRITERS[format](splats, object.getMatrix()), `${name}.${format.toLowerCase()}`);
  });
}
