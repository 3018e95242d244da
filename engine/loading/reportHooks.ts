import type { SceneLibrary } from "../library/sceneLibrary";
import type { ReportHooks, Serializer } from "../serialization/serializer";

/** Stored type to serializer, as the registry's `map` has them. */
export type SerializerMap = ReadonlyMap<string, Serializer>;

export function getReportHooks(library: SceneLibrary): ReportHooks {
  return { throwSentryError: library.throwSentryErrorCb, warningNotification: library.importWarningCb };
}

/** Makes the serializers, which serve this library alone, report to it. */
export function installReportHooks(serializers: SerializerMap, library: SceneLibrary): void {
  for (const serializer of serializers.values()) Object.assign(serializer, getReportHooks(library));
}
