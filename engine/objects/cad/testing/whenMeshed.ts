import type { NurbsObject } from "../nurbsObject";

/** Resolves at the end of the object's next run. */
export function whenMeshed(object: NurbsObject): Promise<void> {
  return new Promise((resolve) =>
    object.sigMeshingProgressChange.connect(({ isMeshing }) => isMeshing || resolve()),
  );
}
