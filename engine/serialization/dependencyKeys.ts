import { sceneObjects } from "../core/model/sceneObjects";
import type { NodeRecord } from "./nodeRecord";

/*
 * Stored references are indices into one of a node's three lists. This table says which key points into which list.
 * Healing, importing and saving remove list entries only through `removeDependencies`; a key that
 * is missing here would silently point at the wrong entry afterwards.
 */

export type DependencyList = "nodeDependencies" | "referenceDependencies" | "binaryDependencies";

/** What an entry of `nodeDependencies` has to be, which decides the placeholder for a missing node. */
export type DependencyRole = "material" | "texture";

type Data = Record<string, unknown>;

/** Where in a node a key was found. */
interface Place {
  readonly node: Data;
  /** The object that has the key. */
  readonly owner: Data;
  /** The key under which the owner, or the array around it, is stored; empty for the node itself. */
  readonly ownerKey: string;
}

interface DependencyKey {
  readonly key: string;
  /** Null for a key that only looks like an index into a list. */
  readonly list: DependencyList | null;
  /**
   * For arrays. "members": indices, of which removed ones are dropped. "slots": indices that pair up with another
   * array, so removed ones become -1. "parallel": no indices, but one value per entry of the list.
   */
  readonly form?: "members" | "slots" | "parallel";
  readonly role?: DependencyRole;
  /** Limits the row to some nodes or layouts. The first row of a key that applies counts. */
  readonly when?: (place: Place) => boolean;
}

const NODES = "nodeDependencies";
const REFERENCES = "referenceDependencies";
const BINARIES = "binaryDependencies";

const inside = (key: string) => (place: Place) => place.ownerKey === key;
const isClippingPlane = ({ node }: Place) => node.type === sceneObjects.CLIPPING_PLANE;

/**
 * Before textures were nodes, an image was a binary of its user: in texture slots below version 2, at the top of an
 * environment, and in the settings of image widgets and image planes.
 */
const hasOwnImage = ({ node, owner }: Place) =>
  owner === node || owner === node.settings || (typeof owner.version === "number" && owner.version < 2);

export const DEPENDENCY_KEYS: readonly DependencyKey[] = [
  // 3D objects
  { key: "childrenDependencyIndices", list: NODES, form: "members" },
  { key: "index", list: REFERENCES, when: inside("uvs") },
  { key: "materialIdx", list: NODES, role: "material" },
  { key: "materialListIndices", list: NODES, form: "members", role: "material" },
  { key: "materialNodeDependencyIdx", list: NODES, role: "material" },
  { key: "binNodeDependencyIdx", list: BINARIES },
  { key: "joint", list: REFERENCES, when: inside("skinJoints") },
  { key: "activeChildIndex", list: REFERENCES },
  { key: "booleanOperators", list: NODES, form: "parallel" },
  { key: "snappedObjectReferenceDependecyIdx", list: REFERENCES },
  { key: "targetSelection", list: REFERENCES, when: isClippingPlane },
  { key: "material", list: NODES, role: "material", when: isClippingPlane },
  { key: "materialList", list: NODES, form: "members", role: "material", when: isClippingPlane },
  { key: "interactionsListIndices", list: NODES, form: "members" },
  { key: "activeOpacityTextureIdx", list: null }, // an enumeration

  // Materials, environments, sounds
  { key: "imageDependencyIdx", list: BINARIES, when: hasOwnImage },
  { key: "imageDependencyIdx", list: NODES, role: "texture" },
  { key: "hdrZipDependencyIdx", list: BINARIES },
  { key: "audioIdx", list: BINARIES },

  // User interfaces
  { key: "fontDependencyIdx", list: BINARIES },
  { key: "variableIdx", list: REFERENCES },
  { key: "objectListParentIdx", list: REFERENCES },
  { key: "sourceIndex", list: REFERENCES },
  { key: "textureRefIndecies", list: REFERENCES, form: "slots" },

  // Interactions, transformation states, animations
  { key: "groupDepenecyIdx", list: NODES },
  { key: "nodeDependencyIdx", list: NODES },
  { key: "nodeReferencyIdx", list: REFERENCES },
  { key: "target", list: REFERENCES, when: inside("additionalData") }, // of a look-at; may also be a name
  { key: "objectIndex", list: REFERENCES, when: inside("events") },
  { key: "objectIndex", list: NODES },
  { key: "objectDependencyIdx", list: NODES },
  { key: "binaryDependencyIdx", list: null }, // a block inside the animation's one binary

  // Selections, second UV sets, data sets
  { key: "selectionDependencyIndices", list: NODES, form: "members" },
  { key: "pluginIdx", list: NODES },
  { key: "uvsIdx", list: BINARIES },
  { key: "dataSetIdx", list: BINARIES },

  // Projects
  { key: "uiChildrenDependencyIndices", list: null }, // counts only the panels among the dependencies
  { key: "mainCameraIdx", list: NODES },
  { key: "attachedCameraIdx", list: NODES },
  { key: "selectionIdx", list: NODES },
  { key: "textureIdx", list: NODES },
  { key: "opacityTextureIdx", list: NODES },
  { key: "lightmapTextureIdx", list: NODES },
  { key: "nodeDependencieIdx", list: NODES },
];

const ROWS_BY_KEY = new Map<string, DependencyKey[]>();
for (const row of DEPENDENCY_KEYS) ROWS_BY_KEY.set(row.key, [...(ROWS_BY_KEY.get(row.key) ?? []), row]);

const isObject = (value: unknown): value is Data => typeof value === "object" && value !== null;

/** Visits every field of a node that points into a list. Iterative, since files decide how deep their data is. */
function forEachField(node: object, list: DependencyList, visit: (owner: Data, row: DependencyKey) => void) {
  const pending: [value: Data, key: string][] = [[node as Data, ""]];
  for (const [owner, ownerKey] of pending) {
    if (Array.isArray(owner)) {
      // Arrays of numbers can be millions long.
      if (typeof owner[0] === "number") continue;
      for (const item of owner) if (isObject(item)) pending.push([item, ownerKey]);
      continue;
    }
    for (const key in owner) {
      const row = ROWS_BY_KEY.get(key)?.find(
        ({ when }) => !when || when({ node: node as Data, owner, ownerKey }),
      );
      const value = owner[key];
      if (row?.list === list) visit(owner, row);
      else if (isObject(value)) pending.push([value, key]);
    }
  }
}

/** Removes entries from one of a node's lists, in place, and corrects every index into that list. */
export function removeDependencies(
  node: Partial<NodeRecord>,
  list: DependencyList,
  positions: Iterable<number>,
): void {
  const entries = node[list] ?? [];
  const removed = new Set(positions);
  if (removed.size === 0) return;

  let kept = 0;
  const newIndices = entries.map((_, i) => (removed.has(i) ? -1 : kept++));
  newIndices.forEach((newIndex, i) => {
    if (newIndex >= 0) entries[newIndex] = entries[i];
  });
  entries.length = kept;

  // An index past the end must not come to rest on an entry; it stays past the end.
  const renumber = (index: unknown) => (typeof index === "number" ? (newIndices[index] ?? index) : index);
  forEachField(node, list, (owner, { key, form }) => {
    const value = owner[key];
    if (!Array.isArray(value)) owner[key] = renumber(value);
    else if (form === "parallel") owner[key] = value.filter((_, i) => !removed.has(i));
    else if (form === "members") owner[key] = value.filter((index) => !removed.has(index)).map(renumber);
    else owner[key] = value.map(renumber);
  });
}

/** Returns the ids that a node uses as materials, or as textures. */
export function collectDependencyIds(node: Partial<NodeRecord>, role: DependencyRole): string[] {
  const { nodeDependencies = [] } = node;
  const ids: string[] = [];
  if (nodeDependencies.length === 0) return ids;
  forEachField(node, NODES, (owner, row) => {
    if (row.role !== role) return;
    for (const index of [owner[row.key]].flat()) {
      if (typeof index === "number" && nodeDependencies[index]) ids.push(nodeDependencies[index]);
    }
  });
  return ids;
}
