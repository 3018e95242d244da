/*
 * Says, for each type of object or interface element, under which names its binaries are known and
 * where the hash of a written one is kept. Before serializing an item, a save asks `getBinaryIds`
 * whether storage has all of them. After writing, it calls `adoptHash` for each binary, so that a
 * later save can recognize it by its hash.
 */
import { sceneObjects } from "../../core/model/sceneObjects";
import type { NurbsObject } from "../../objects/cad/nurbsObject";
import type { GaussianSplatObject } from "../../objects/splats/gaussianSplatObject";
import type { SVGObject } from "../../objects/svg/svgObject";
import type { BufferObject } from "../../scene/meshes/bufferObject";
import type { Plugin } from "../../scene/plugin/plugin";
import type { NodeRecord } from "../../serialization/nodeRecord";
import type { QeltFont } from "../../ui/model/qeltFont";
import type { UserInterface } from "../../ui/model/userInterface";
import { userInterfaceObjects } from "../../ui/model/vocabulary";

export interface WrittenBinary {
  readonly hash: string;
  /** The binary's index in the node. */
  readonly index: number;
  /**
   * Its list of binaries already holds the hashes when `adoptHash` gets it.
   */
  readonly node: NodeRecord;
}

/** How a kind of object or element names its binaries. Once written, they go by their hashes. */
export interface BinaryOwner<Item = Plugin | UserInterface> {
  /** The binaries are written unless storage has all of these. An empty entry is one that has no name yet. */
  getBinaryIds(item: Item): readonly (string | null | undefined)[];
  adoptHash(item: Item, binary: WrittenBinary): void;
}

const mesh: BinaryOwner<BufferObject> = {
  getBinaryIds: (object) => [object.getGeometry().getDatabaseId()],
  adoptHash: (object, { hash }) => object.getGeometry().setDatabaseId(hash),
};

const drawing: BinaryOwner<SVGObject> = {
  // A drawing without data gives one undefined name, which can't be verified, so it counts as not
  // stored.
  getBinaryIds: ({ settings }) => [settings.data?.id],
  adoptHash({ settings }, { hash }) {
    if (settings.data) settings.data.id = hash;
  },
};

const cadShape: BinaryOwner<NurbsObject> = {
  getBinaryIds(object) {
    const geometry = object.getGeometryForSerializer();
    // The order is that of the node's binaries: the file at index 0, then the geometry if there is
    // one.
    return [object.getFileHash(), ...(geometry ? [geometry.getDatabaseId()] : [])];
  },
  adoptHash(object, { hash, index, node }) {
    object.setBinaryHash(index, hash);
    // The node was serialized before the hash was known, so its own copy of the file's hash is set
    // here too.
    if (index === 0) (node as NodeRecord & { settings: { fileHash: string } }).settings.fileHash = hash;
  },
};

const splats: BinaryOwner<GaussianSplatObject> = {
  getBinaryIds: (object) => [object.getBinaryHash()],
  adoptHash: (object, { hash }) => object.setBinaryHash(hash),
};

const getFont = ({ settings }: Plugin | UserInterface) => (settings as { font?: QeltFont | null }).font;

const lettering: BinaryOwner = {
  getBinaryIds(element) {
    const font = getFont(element);
    // Without a font the list is empty and counts as stored, so an unchanged element isn't written
    // again.
    return font ? [font.databaseId] : [];
  },
  adoptHash: (element, { hash }) => getFont(element)?.setDatabaseId(hash),
};

/** The binaries of a kind without a row are written by every save. */
export const BINARY_OWNERS: ReadonlyMap<string, BinaryOwner> = new Map<string, BinaryOwner>([
  [sceneObjects.BUFFER_OBJECT, mesh],
  [sceneObjects.TEXT3D, lettering],
  [sceneObjects.SVG_OBJECT, drawing],
  [sceneObjects.NURBS_OBJECT, cadShape],
  [sceneObjects.GAUSSIAN_SPLAT, splats],
  [userInterfaceObjects.BUTTON, lettering],
  [userInterfaceObjects.MATERIAL_SWITCHER_DATA, lettering],
  [userInterfaceObjects.OBJECT_SWITCHER_DATA, lettering],
  [userInterfaceObjects.TEXT, lettering],
  [userInterfaceObjects.INPUT_FIELD, lettering],
]);
