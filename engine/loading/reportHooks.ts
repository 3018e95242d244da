import type { SceneLibrary } from "../library/sceneLibrary";
import type { ReportHooks, Serializer } from "../serialization/serializer";

/** Stored type to serializer, as the registry's `map` has them. */
export type SerializerMap = ReadonlyMap<string, Serializer>;

export function getReportHooks(library: SceneLibrary): ReportHooks {
  return { throwSentryError: library.throwSentryErrorCb, warningNotification: library.importWarningCb };
}

/** The serializers are shared by all libraries of the page, so each load and save sends their reports to its own. */
export function installReportHooks(serializers: SerializerMap, library: SceneLibrary): void {
  for (const serializer of serializers.values()) Object.assign(serializer, getReportHooks(library));
}

/** Lets go of a library whose viewer is gone, unless another has taken its place. */
export function uninstallReportHooks(serializers: SerializerMap, library: SceneLibrary): void {
  for (const serializer of serializers.values()) {
    if (serializer.throwSentryError !== library.throwSentryErrorCb) continue;
    Object.assign(serializer, { throwSentryError: undefined, warningNotification: undefined });
  }
}
