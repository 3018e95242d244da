/*
 * Adds the decal to what the base class stores for a square plane. The decal's geometry becomes
 * the node's first primitive, while its layer, target and joints go into `decalSettings`, with the
 * objects given as indices into the node's references. Reading takes two steps: `deserialize`
 * builds the decal without a target, and `loadReferences` connects it, so it has to run second.
 */
import { SerializationError } from "../../core/files/serializationError";
import { structuredGeometryToBuffer } from "../../geometry/conversions";
import { UV_TYPE } from "../../geometry/geometry";
import { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { gatherElements } from "../../geometry/triangleArrays/cornerArrays";
import { Decal } from "../../objects/primitives/decals/decal";
import { PrimitiveSquarePlane } from "../../objects/primitives/primitiveSquarePlane";
import { SquarePlaneSettings } from "../../objects/primitives/squarePlaneSettings";
import { Plugin } from "../../scene/plugin/plugin";
import { DataDeserializerHelper } from "../data/dataDeserializerHelper";
import { DataSerializerHelper } from "../data/dataSerializerHelper";
import type { FileStatisticsTracker } from "../data/fileStatisticsTracker";
import { type Binaries, type Dependencies, getDependency } from "../nodeRecord";
import type { LibraryObjectNode } from "../records/libraryObjectNode";
import { loadReferencesJoints, type SkinJointRecord, serializeJoints } from "../records/skinJointRecords";
import type { SerializedObject } from "../serializer";
import { SQUARE_PLANE_FIELDS } from "./planeSerializers";
import { type PrimitiveFormat, PrimitivePluginSerializer } from "./primitivePluginSerializer";

/** The decal's geometry and matrix are the node's first primitive. */
interface DecalRecord {
  /**
   * An index into the node's `referenceDependencies`, not an id.
   */
  readonly snappedObjectReferenceDependecyIdx?: number;
  readonly decalLayer?: number;
  /** Older nodes have the geometry in the space of the decal's matrix instead of the plane's. */
  readonly transformedGeometry?: boolean;
  readonly skinJoints?: readonly SkinJointRecord[];
}

/**
 * Gives undefined for a node without settings as well as for a plane without a decal.
 */
const getDecalRecord = ({ settings }: LibraryObjectNode) =>
  (settings as { decalSettings?: DecalRecord } | null)?.decalSettings;

export class PrimitiveSquarePlaneSerialize extends PrimitivePluginSerializer<PrimitiveSquarePlane> {
  protected readonly format: PrimitiveFormat<PrimitiveSquarePlane> = {
    object: PrimitiveSquarePlane,
    settings: SquarePlaneSettings,
    fields: SQUARE_PLANE_FIELDS,
  };

  override serialize(
    tracker: FileStatisticsTracker,
    plane: PrimitiveSquarePlane,
    serializeBinaryData = true,
    helper = new DataSerializerHelper(),
    nodeDependencies?: readonly string[],
  ): SerializedObject<LibraryObjectNode> {
    const { node } = super.serialize(tracker, plane, serializeBinaryData, helper, nodeDependencies);
    const { decal } = plane;
    // A decal without a target is left out, and the node is that of a plain plane.
    if (!decal?.object) return { node, binaryDependencies: [] };

    const { primitive, geometryBinData } = helper.serializeGeometry({
      tracker,
      geometry: decal.geometry,
      parentObject: node,
      parentObjectName: plane.getName(),
      matrix: decal.matrix,
      serializeBinaryData,
    });
    node.primitives = [primitive];
    if (geometryBinData) tracker.geometries.push(["decal", geometryBinData.size]);
    // The format lists the target twice and points at the second entry.
    const targetId = decal.object.getDatabaseId();
    // `push` returns the new length, so with an empty list it gives 2 and the index is 1, the
    // second entry. The properties are evaluated in order, so the joints are added after the
    // target and don't shift its index.
    const decalSettings: DecalRecord = {
      snappedObjectReferenceDependecyIdx: node.referenceDependencies.push(targetId, targetId) - 1,
      decalLayer: decal.layer,
      transformedGeometry: true,
      skinJoints: serializeJoints(plane, node.referenceDependencies),
    };
    // Spreads the settings from the base class first, as replacing them would lose the parameters
    // and materials.
    node.settings = { ...(node.settings as object), decalSettings };
    return { node, binaryDependencies: [Promise.resolve(geometryBinData)] };
  }

  override deserialize(
    node: LibraryObjectNode,
    plane: PrimitiveSquarePlane,
    binaries?: Binaries,
    nodeDependencies?: Dependencies,
    helper = new DataDeserializerHelper(),
  ): void {
    // Has to come first: the move into the plane's space below uses the position and the
    // additional matrix that this call restores.
    super.deserialize(node, plane, binaries, nodeDependencies, helper);
    const record = getDecalRecord(node);
    if (!record) return;
    const { geometry: stored, matrix } = helper.deserializeGeometry(node, binaries, this);
    // A decal record promises a geometry, so its absence is an error and not a plane without a
    // decal.
    if (!stored) throw new SerializationError(`The geometry of the decal "${node.name}" is missing`);
    // Equal decals are stored once, but each is cut anew when its layer or its settings change.
    const geometry =
      stored instanceof QeltBufferGeometry ? stored.clone() : structuredGeometryToBuffer(stored);
    validateOldDecalGeometry(geometry);
    // The target stays null until `loadReferences`. A missing layer counts as 0, and `| 0` cuts a
    // fraction off, so 2.7 gives 2.
    const decal = new Decal(plane, geometry, matrix, null, (record.decalLayer ?? 0) | 0);
    plane.decal = decal;
    if (!record.transformedGeometry) {
      // The inverse of the plane's full matrix takes world coordinates to the plane's own. For a
      // plane moved only to z = 100 it subtracts 100 from each z.
      decal.transformGeometry(plane.getLocalMatrix().multiply(plane.additionalMatrix).invert());
    }
  }

  override loadReferences(
    node: LibraryObjectNode,
    plane: PrimitiveSquarePlane,
    references: Dependencies,
  ): void {
    const record = getDecalRecord(node);
    // The index is undefined when there is no decal record. Without a target the decal keeps its
    // stored matrix; with one it takes the target's.
    const target = getDependency<Plugin>(references, record?.snappedObjectReferenceDependecyIdx, Plugin);
    if (plane.decal && target) {
      plane.decal.matrix = target.getMatrix();
      plane.decal.object = target;
    }
    loadReferencesJoints(plane, record?.skinJoints, references);
  }
}

/** Repairs old decals, whose UVs are listed per UV vertex, with indices that include triangles without area. */
export function validateOldDecalGeometry(geometry: QeltBufferGeometry): void {
  const uvs = geometry.uvs.get(UV_TYPE.TEXCOORD0);
  const indices = geometry.uvIndices.get(UV_TYPE.TEXCOORD0);
  // With two floats per corner the UVs already have the wanted layout. This also makes a second
  // call harmless, since the repair ends with equal counts.
  if (!uvs || !indices?.length || uvs.length === 2 * indices.length) return;
  // All three corners test the same triangle, so it is kept or dropped whole. Corner 4 looks at
  // corners 3 to 5; the indices 3, 3, 4 have only two distinct values and go.
  const kept = indices.filter((_, corner) => {
    const first = corner - (corner % 3);
    return new Set(indices.subarray(first, first + 3)).size === 3;
  });
  // Copies one UV pair for each kept corner, so a UV vertex used by several corners is repeated.
  geometry.uvs.set(UV_TYPE.TEXCOORD0, gatherElements(uvs, kept, 2, new Float32Array(2 * kept.length)));
  geometry.uvIndices.set(UV_TYPE.TEXCOORD0, kept);
  geometry.markTransformed();
}
