/*
 * Recognizes, parses, cleans and applies scene configurations. The only shape it checks is a
 * record with a `projectStates` array; other keys are carried along unchecked.
 */
import type { App } from "../../../engine/viewer/index";
import { parseJson } from "../../../shared/parseJson";
import { isRecord } from "../../../shared/qelt3/ids";

/** What the user has chosen and started in a scene. */
export interface SceneConfiguration {
  readonly projectStates: readonly unknown[];
  readonly [key: string]: unknown;
}

export const isSceneConfiguration = (value: unknown): value is SceneConfiguration =>
  isRecord(value) && Array.isArray(value.projectStates);

/**
 * Any second key makes it non-empty, even one that holds an empty array.
 */
export const isEmptySceneConfiguration = (configuration: SceneConfiguration): boolean =>
  configuration.projectStates.length === 0 && Object.keys(configuration).length === 1;

export function parseSceneConfiguration(text: string): SceneConfiguration | undefined {
  const value = parseJson(text);
  return isSceneConfiguration(value) ? value : undefined;
}

/**
 * Builds new arrays and records at every depth, so the input stays as it was. `{ object: "Seat",
 * object_instanceId: "1" }` becomes `{ object: "Seat" }`.
 */
function withoutInstanceIds(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(withoutInstanceIds);
  if (!isRecord(value)) return value;
  const entries = Object.entries(value).filter(
    ([key]) => key !== "instanceId" && !key.endsWith("_instanceId"),
  );
  return Object.fromEntries(entries.map(([key, member]) => [key, withoutInstanceIds(member)]));
}

/** A copy that another engine can apply: it refers to objects by name only, and has no sound or camera state. */
export function sanitizeSceneConfiguration(configuration: SceneConfiguration): SceneConfiguration {
  // These three keys go at the top level only; a variable named "activeCamera" stays.
  const { playingSounds, pausedSounds, activeCamera, ...rest } = withoutInstanceIds(
    configuration,
  ) as SceneConfiguration;
  return rest;
}

export function applySceneConfiguration({ library }: App, configuration: SceneConfiguration): void {
  // Clears every object, also those the configuration doesn't mention, and does so first so that
  // it can't undo what the load sets.
  for (const object of library.getAll()) object.clearTemporaryMaterials();
  library.loadSceneConfiguration(configuration as Parameters<typeof library.loadSceneConfiguration>[0]);
  library.loadPendingTransformations();
}
