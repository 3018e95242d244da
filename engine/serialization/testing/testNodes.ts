/*
 * Helpers that read and write single nodes in tests without a whole project. Hand-written and
 * serialized nodes alike pass through JSON, so tests see what a file would hold. Reading and
 * writing look up the registered serializer by type, and reading follows the order of making
 * settings, making the object, filling it and, on request, resolving references.
 */
import type { Plugin } from "../../scene/plugin/plugin";
import type { UserInterface } from "../../ui/model/userInterface";
import type { DataDeserializerHelper } from "../data/dataDeserializerHelper";
import { FileStatisticsTracker } from "../data/fileStatisticsTracker";
import type { Binaries, Dependencies } from "../nodeRecord";
import { NodeSerializerMap } from "../nodeSerializerMap";
import type { LibraryObjectNode } from "../records/libraryObjectNode";
import type { SerializedObject } from "../serializer";

/**
 * These arrays are shared, but the node builders below copy them through JSON, so a test may alter
 * its node freely.
 */
export const NO_DEPENDENCIES = { nodeDependencies: [], binaryDependencies: [], referenceDependencies: [] };

/** The least that the node of a 3D object has. */
export function objectNode(type: string, members: object = {}): LibraryObjectNode {
  // No movement, no rotation and unit scale. `members` is spread last and can replace any of it.
  const transform = { translation: [0, 0, 0], rotation: [0, 0, 0, 1], scale: [1, 1, 1] };
  return asStored({
    type,
    name: "Thing",
    ...transform,
    settings: {},
    primitives: [],
    ...NO_DEPENDENCIES,
    ...members,
  });
}

export function widgetNode(type: string, settings: object = {}, members: object = {}) {
  return asStored({ name: "Widget", type, settings, ...NO_DEPENDENCIES, ...members });
}

/** The value as it comes back out of a file. */
// biome-ignore lint/suspicious/noExplicitAny: hand-written nodes stand for data of any shape
export function asStored(value: unknown): any {
  // Drops members that are undefined and turns NaN into null, as saving would.
  return JSON.parse(JSON.stringify(value));
}

interface Surroundings {
  readonly binaries?: Binaries;
  readonly dependencies?: Dependencies;
  /** With these, the second pass runs too. */
  readonly references?: Dependencies;
  readonly helper?: DataDeserializerHelper;
}

export function getSerializer(type: string) {
  const serializer = NodeSerializerMap.getInstance().map.get(type);
  if (!serializer) throw new Error(`No serializer for ${type}`);
  return serializer;
}

/** Reads the node of a registered kind as the loader does, apart from attaching children. */
export function readNode<Kind extends Plugin | UserInterface>(
  node: LibraryObjectNode,
  { binaries, dependencies, references, helper }: Surroundings = {},
): Kind {
  const serializer = getSerializer(node.type);
  const { settingsId } = (node.settings ?? {}) as { settingsId?: string };
  // The settings are made first, with the stored id, because the object is constructed around
  // them.
  const object = serializer.makeInstance(
    "id",
    serializer.makeSettingsInstance(settingsId),
    node.instanceId || null,
  );
  serializer.deserialize(node, object, binaries, dependencies, helper);
  // An empty array is truthy, so passing `references: []` is enough to run the second pass.
  if (references) serializer.loadReferences(node, object, references, helper);
  return object as Kind;
}

export function writeNode(object: Plugin | UserInterface) {
  // Passes only the tracker and the object, so each serializer falls back to its own defaults for
  // the rest.
  const { node, binaryDependencies } = getSerializer(object.getType()).serialize(
    new FileStatisticsTracker(),
    object,
  );
  return { node: asStored(node), binaryDependencies };
}

/**
 * A binary that resolves to nothing stays in the result as undefined, so positions still match the
 * node's dependency names.
 */
export function getBytes({ binaryDependencies }: SerializedObject<unknown>) {
  return Promise.all(binaryDependencies.map(async (binary) => (await binary)?.arrayBuffer()));
}
